-- What the entries give to the cells of forms, in exact cents. "rule" of a cell, by "kind":
--   accounts  balance of the accounts with these "prefixes", without "except", on "side" D or C;
--             "basis" period (movements), closing, opening, lines (only what was entered on that
--             side, line by line, without deductions whose operation "except" names) or entries
--             (what each entry brought to these accounts in all); "positive_only": what stands on
--             that side, by account, third party and bank account
--   vat       "measure" base or tax of the lines on collected VAT (or on "prefixes") whose
--             fiscal_metadata has this "rate" and one of the "zones" and "operations" ('' = no
--             special one) and none of "except"; "taken_back": credit notes instead of sales; measure
--             net: the base of sales less that of credit notes
CREATE FUNCTION form_amounts(period_id text, form_codes text[])
RETURNS TABLE (form_code text, cell_ref text, amount numeric)
LANGUAGE sql STABLE AS $$
  WITH cell AS MATERIALIZED (
    SELECT * FROM public.form_cells($1, $2)
  ),
  ruled AS MATERIALIZED (
    SELECT form_code, cell_ref, rule, rule ->> 'basis' AS basis,
      rule ->> 'side' = 'D' AS is_debit,
      coalesce(nullif(ARRAY(SELECT jsonb_array_elements_text(rule -> 'prefixes') || '%'), '{}'),
        '{4452%,4457%}') AS prefixes,
      ARRAY(SELECT jsonb_array_elements_text(rule -> 'except')) AS except_values
    FROM cell
    WHERE rule ->> 'kind' IN ('accounts', 'vat')
  ),
  line AS MATERIALIZED (
    SELECT told.* FROM (
      SELECT coalesce(bool_or(basis IN ('closing', 'opening')), false) AS with_balances FROM ruled) AS asked,
    -- A month's VAT is on few of its lines.
    public.form_lines($1, with_balances, CASE WHEN with_balances THEN '{%}'
      ELSE ARRAY(SELECT DISTINCT unnest(prefixes) FROM ruled) END) AS told
    UNION ALL
    SELECT NULL, account_code, third_party_id, NULL, 0, 0, balance, '{}' FROM public.paid_ahead($1)
  ),
  -- Balances taken over from another program don't say at which bank the money lies.
  bank AS MATERIALIZED (
    SELECT bool_or(bank_account_id IS NOT NULL) AS is_named,
      bool_or(bank_account_id IS NULL AND balance <> 0) AS is_unnamed
    FROM line WHERE account_code LIKE '512%'
  ),
  parted AS MATERIALIZED (
    SELECT added.code, (SELECT max(near.code) FROM public.ref_account near
      WHERE NOT near.is_added AND starts_with(added.code, near.code)) AS ours
    FROM public.ref_account added WHERE is_added AND added.code ~ '^(16|43|44)'
    -- Other programs keep what partners lent one digit further down than ours.
    UNION ALL SELECT '4551', '455'
  ),
  held AS MATERIALIZED (
    SELECT account_code, movement, opening, balance, debits, credits,
      account_code ~ '^445([27]|6[26])' AND account_code !~ '^44578' AS is_undeclared
    FROM (
      SELECT min(account_code) AS account_code, sum(movement) AS movement, sum(opening) AS opening,
        sum(balance) AS balance,
        -- What a later return deducts was never deducted here: nothing is given back.
        sum(movement) FILTER (WHERE (movement > 0 OR is_deferred) AND is_new) AS debits,
        -sum(movement) FILTER (WHERE movement < 0 AND NOT is_deferred AND is_new) AS credits
      FROM line CROSS JOIN bank LEFT JOIN parted ON code = account_code
      CROSS JOIN LATERAL (SELECT
        coalesce(fiscal_metadata ->> 'type_operation_tva' = 'deduction_reportee', false)
          AS is_deferred,
        -- VAT taken over within a year that is declared at once was never declared: the form counts it.
        opening = 0 OR account_code LIKE '445%' AS is_new) AS told
      GROUP BY third_party_id, CASE WHEN NOT is_unnamed THEN bank_account_id END,
        -- Other programs fill up their accounts: 445670 is 44567, and all their banks are our 512.
        -- Loans, funds and taxes that they part further go on in ours: what is paid back here was owed
        -- there.
        CASE WHEN account_code LIKE '512%' AND is_named THEN '512'
          ELSE coalesce(ours, rtrim(account_code, '0')) END
    ) AS sums
  ),
  account AS MATERIALIZED (
    SELECT account_code, sum(movement) AS movement, sum(opening) AS opening, sum(balance) AS balance,
      -- What one client is owed never makes another's debt smaller.
      sum(greatest(balance, 0)) AS on_debit, sum(greatest(-balance, 0)) AS on_credit,
      sum(debits) AS debits, sum(credits) AS credits
    FROM held GROUP BY account_code
    UNION ALL
    -- VAT that no return has settled yet will be one debt or one claim: of 200 collected and 50 to deduct 150 will
    -- be owed. The balance sheet says so already, with 50 less on both sides.
    SELECT '445', 0, 0, 0, greatest(sum(balance), 0) - sum(greatest(balance, 0)),
      greatest(-sum(balance), 0) - sum(greatest(-balance, 0)), 0, 0
    FROM held WHERE is_undeclared OR account_code ~ '^445(51|67|81)'
    HAVING sum(abs(balance)) FILTER (WHERE is_undeclared) <> 0
  ),
  -- Deductions by operation. What a buyer owes himself is deducted by the entry that tells why he owes it.
  owed AS (
    SELECT header_id, fiscal_metadata ->> 'type_operation_tva' AS operation,
      sum(abs(movement)) / nullif(sum(sum(abs(movement))) OVER (PARTITION BY header_id), 0) AS share
    FROM line WHERE account_code ~ '^445[27]' AND fiscal_metadata ->> 'type_operation_tva' IS NOT NULL
    GROUP BY 1, 2
  ),
  deduction AS MATERIALIZED (
    SELECT account_code, coalesce(operation, fiscal_metadata ->> 'type_operation_tva') AS operation,
      sum(greatest(movement, 0) * coalesce(share, 1)) AS debits,
      sum(greatest(-movement, 0) * coalesce(share, 1)) AS credits
    FROM line LEFT JOIN owed ON owed.header_id = line.header_id
      AND fiscal_metadata ->> 'type_operation_tva' IS NULL
    WHERE account_code LIKE '4456%' AND movement <> 0
    GROUP BY 1, 2
  ),
  taxed AS MATERIALIZED (
    SELECT account_code, movement, rate, zone, operation,
      coalesce(
        abs((fiscal_metadata ->> 'base_ht')::numeric),
        CASE WHEN account_code LIKE '445%' THEN abs(movement) * 100 / nullif(rate, 0) END,
        abs(movement)) AS base,
      -- At one of its rates an invoice may take more off for its deposit than it bills.
      movement > 0 AND coalesce(sum(movement) FILTER (WHERE account_code ~ '^445[27]')
        OVER (PARTITION BY header_id), 0) >= 0 AS is_credit_note
    FROM line, LATERAL (SELECT
      -- Where neither the line nor its entry tells a rate, the normal one is the rule.
      coalesce((fiscal_metadata ->> 'taux_tva')::numeric,
        public.charged_rate(line.header_id, -movement), 20) AS rate,
      coalesce(fiscal_metadata ->> 'zone_geo', (
        SELECT zone_geo FROM public.period, public.settings_on(end_date) WHERE id = $1),
        'france_continentale') AS zone,
      coalesce(fiscal_metadata ->> 'type_operation_tva', CASE
        -- Other programs don't say what a buyer owes VAT for. Who buys goods abroad files no yearly return.
        WHEN account_code LIKE '4452%' AND 'CA12' = ANY ($2) THEN 'services_non_etabli_283_2'
        WHEN account_code LIKE '4457%' AND EXISTS (
          SELECT FROM public.journal_entry_line sold
          WHERE sold.header_id = line.header_id AND sold.account_code ~ '^(757|775)') AND NOT EXISTS (
          SELECT FROM public.journal_entry_line sold
          WHERE sold.header_id = line.header_id AND sold.account_code LIKE '70%')
        THEN 'cession_immobilisation' END, '') AS operation
    ) AS fact
    WHERE movement <> 0 AND account_code !~ '^44578'
      AND (account_code ~ '^445[27]'
        OR fiscal_metadata ?| '{taux_tva,base_ht,type_operation_tva}')
  ),
  vat AS MATERIALIZED (
    SELECT account_code, taken_back, rate, zone, operation,
      sum(CASE WHEN taken_back THEN movement ELSE -movement END) AS tax,
      sum(CASE WHEN taken_back = (movement > 0) THEN base ELSE -base END) AS base
    FROM (
      -- No box of sales goes below zero.
      SELECT *, movement > 0 AND (is_credit_note OR sum(movement) FILTER (WHERE NOT is_credit_note)
        OVER (PARTITION BY account_code, rate, zone, operation) > 0) AS taken_back
      FROM taxed) AS told
    GROUP BY account_code, taken_back, rate, zone, operation
  )
  SELECT form_code, cell_ref, CASE WHEN basis = 'entries' THEN (
    SELECT sum(greatest(brought, 0))
    FROM (SELECT sum(movement) * CASE WHEN is_debit THEN 1 ELSE -1 END AS brought FROM line
      WHERE opening = 0 AND account_code LIKE ANY (prefixes)
        AND NOT account_code LIKE ANY (SELECT unnest(except_values) || '%')
      GROUP BY header_id) AS entry
  ) ELSE (
    SELECT sum(CASE
      WHEN rule ? 'positive_only' THEN CASE WHEN is_debit THEN on_debit ELSE on_credit END
      WHEN basis = 'lines' THEN CASE WHEN is_debit THEN debits ELSE credits END
      ELSE CASE basis WHEN 'closing' THEN balance WHEN 'opening' THEN opening ELSE movement END
        * CASE WHEN is_debit THEN 1 ELSE -1 END
    END)
    FROM account
    WHERE account_code LIKE ANY (prefixes)
      AND NOT account_code LIKE ANY (SELECT unnest(except_values) || '%')
  ) - coalesce((
    SELECT sum(CASE WHEN is_debit THEN debits ELSE credits END) FROM deduction
    WHERE operation = ANY (except_values) AND account_code LIKE ANY (prefixes)
      AND NOT account_code LIKE ANY (SELECT unnest(except_values) || '%')
  ), 0) END AS amount
  FROM ruled WHERE rule ->> 'kind' <> 'vat'
  UNION ALL
  SELECT form_code, cell_ref, (
    SELECT sum(CASE WHEN rule ->> 'measure' = 'tax' THEN tax
      WHEN rule ->> 'measure' = 'net' AND taken_back THEN -base ELSE base END)
    FROM vat
    WHERE (taken_back = rule ? 'taken_back' OR rule ->> 'measure' = 'net')
      AND account_code LIKE ANY (prefixes)
      AND (rule -> 'rate' IS NULL OR rate = (rule ->> 'rate')::numeric)
      AND (rule -> 'zones' IS NULL OR rule -> 'zones' ? zone)
      AND (rule -> 'operations' IS NULL OR rule -> 'operations' ? operation)
      AND NOT operation = ANY (except_values)
  )
  FROM ruled WHERE rule ->> 'kind' = 'vat'
$$;

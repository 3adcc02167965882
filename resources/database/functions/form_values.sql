-- Values of forms and of those that they draw on, in whole euros. "rule" of a cell, by "kind":
--   accounts  balance of the accounts with these "prefixes", without "except", on "side" D or C;
--             "basis" period (movements), closing, opening, or lines (only what was entered on that
--             side, line by line); "positive_only": what stands on that side, by account, third
--             party and bank account
--   vat       "measure" base or tax of the lines on collected VAT (or on "prefixes") whose
--             fiscal_metadata has this "rate" and one of the "zones" and "operations" ('' = no
--             special one) and none of "except"; "taken_back": credit notes instead of sales
--   total     sum of "terms" in exact cents: its lines are made to fit it
--   cells     sum of "terms" as they are printed, not below "min"
--   rate      "percent" of the cell "ref"
--   previous  the cell "ref" of the last declaration submitted for an earlier period, before the
--             first one what "opening" accounts began with
--   instalment  "measure" rank, last_tax, former_tax or due, see instalment_basis; "vat": a part of
--             the yearly VAT in "ref", 55 % at first, then 40 %, nothing when that is below 1 000 €
--   reduced_rate  the part of the cell "ref" that bears the reduced rate of corporate tax; without
--             "ref" 1, or 0 when the company has no right to it
--   due_day   no value: takes the day of the month on which VAT is due, see vat_due_day
--   nothing   1 when no other cell of the form has an amount
--   input     given by the user; such a value also replaces what any other rule would give
CREATE FUNCTION form_values(period_id text, form_codes text[])
RETURNS TABLE (form_code text, cell_ref text, amount numeric, text_value text)
LANGUAGE plpgsql STABLE AS $$
#variable_conflict use_column
DECLARE
  target public.period := (SELECT p FROM public.period p WHERE id = $1);
  exercise public.period := (SELECT p FROM public.period p
    WHERE type = 'EXERCICE' AND target.end_date BETWEEN start_date AND end_date);
  regime text := coalesce(exercise.metadata ->> 'regime_fiscal',
    (SELECT regime_fiscal FROM public.fiscal_settings), 'RSI');
  years numeric := public.years_of(target.start_date, target.end_date);
  basis record;
  forms text[];
  cells public.ref_fiscal_form_cell[];
  exact jsonb;
  printed jsonb := '{}';
  unknown text[] := '{}';
  cell record;
  term record;
  key text;
  value numeric;
  rest numeric;
  widest text;
  width numeric;
BEGIN
  WITH RECURSIVE needed (code) AS (
    SELECT unnest($2)
    UNION
    SELECT term ->> 'form'
    FROM needed JOIN public.ref_fiscal_form_cell c ON c.form_code = code,
      jsonb_array_elements(rule -> 'terms') AS term
    WHERE target.end_date BETWEEN valid_from AND valid_to
      AND coalesce(term ->> 'regime', regime) = regime
  )
  SELECT array_agg(code) INTO forms FROM needed;
  SELECT array_agg(c ORDER BY calc_order, c.form_code, display_order) INTO cells
  FROM public.ref_fiscal_form_cell c
  WHERE c.form_code = ANY (forms) AND target.end_date BETWEEN valid_from AND valid_to;

  WITH line AS MATERIALIZED (
    SELECT * FROM public.form_lines($1, EXISTS (
      SELECT FROM unnest(cells)
      WHERE rule ->> 'basis' IN ('closing', 'opening') OR (rule ? 'opening' AND NOT EXISTS (
        SELECT FROM public.fiscal_declaration d JOIN public.period p ON p.id = d.period_id
        WHERE d.form_code = ANY ($2) AND submitted_at IS NOT NULL
          AND p.end_date < target.end_date))))
  ),
  account AS MATERIALIZED (
    SELECT account_code, sum(movement) AS movement, sum(opening) AS opening, sum(balance) AS balance,
      -- What one client is owed never makes another's debt smaller.
      sum(greatest(balance, 0)) AS on_debit, sum(greatest(-balance, 0)) AS on_credit,
      sum(debits) AS debits, sum(credits) AS credits
    FROM (
      SELECT account_code, sum(movement) AS movement, sum(opening) AS opening,
        sum(balance) AS balance,
        sum(movement) FILTER (WHERE movement > 0 AND opening = 0) AS debits,
        -sum(movement) FILTER (WHERE movement < 0 AND opening = 0) AS credits
      FROM line GROUP BY account_code, third_party_id, bank_account_id
    ) AS held
    GROUP BY account_code
  ),
  vat AS MATERIALIZED (
    SELECT account_code, movement > 0 AS taken_back, rate, zone, operation,
      sum(abs(movement)) AS tax,
      sum(coalesce(
        abs((fiscal_metadata ->> 'base_ht')::numeric),
        CASE WHEN account_code LIKE '445%' THEN abs(movement) * 100 / nullif(rate, 0) END,
        abs(movement))) AS base
    FROM line, LATERAL (SELECT
      -- Entries of other programs bear no rate: the normal one is the rule.
      coalesce((fiscal_metadata ->> 'taux_tva')::numeric, 20) AS rate,
      coalesce(fiscal_metadata ->> 'zone_geo', (SELECT zone_geo FROM public.fiscal_settings),
        'france_continentale') AS zone,
      coalesce(fiscal_metadata ->> 'type_operation_tva', CASE
        WHEN account_code LIKE '4457%' AND EXISTS (
          SELECT FROM public.journal_entry_line sold
          WHERE sold.header_id = line.header_id AND sold.account_code ~ '^7[57]') AND NOT EXISTS (
          SELECT FROM public.journal_entry_line sold
          WHERE sold.header_id = line.header_id AND sold.account_code LIKE '70%')
        THEN 'cession_immobilisation' END, '') AS operation
    ) AS fact
    WHERE movement <> 0 AND account_code !~ '^44578'
      AND (account_code ~ '^445[27]'
        OR fiscal_metadata ?| '{taux_tva,base_ht,type_operation_tva}')
    GROUP BY account_code, movement > 0, rate, zone, operation
  ),
  ruled AS (
    SELECT form_code || ':' || cell_ref AS key, rule, rule ->> 'basis' AS basis,
      rule ->> 'side' = 'D' AS is_debit,
      ARRAY(SELECT jsonb_array_elements_text(coalesce(rule -> 'prefixes', rule -> 'opening')) || '%')
        AS prefixes,
      ARRAY(SELECT jsonb_array_elements_text(rule -> 'except')) AS except_values
    FROM unnest(cells)
    WHERE rule ->> 'kind' IN ('accounts', 'vat') OR rule ? 'opening'
  ),
  computed AS (
    SELECT key, (
      SELECT sum(CASE
        WHEN rule ? 'opening' THEN greatest(opening, 0)
        WHEN rule ? 'positive_only' THEN CASE WHEN is_debit THEN on_debit ELSE on_credit END
        WHEN basis = 'lines' THEN CASE WHEN is_debit THEN debits ELSE credits END
        ELSE CASE basis WHEN 'closing' THEN balance WHEN 'opening' THEN opening ELSE movement END
          * CASE WHEN is_debit THEN 1 ELSE -1 END
      END)
      FROM account
      WHERE account_code LIKE ANY (prefixes)
        AND NOT account_code LIKE ANY (SELECT unnest(except_values) || '%')
    ) AS amount
    FROM ruled WHERE rule ->> 'kind' <> 'vat'
    UNION ALL
    SELECT key, (
      SELECT sum(CASE rule ->> 'measure' WHEN 'tax' THEN tax ELSE base END)
      FROM vat
      WHERE taken_back = rule ? 'taken_back'
        AND account_code LIKE ANY (
          CASE WHEN prefixes = '{}' THEN '{4452%,4457%}' ELSE prefixes END)
        AND (rule -> 'rate' IS NULL OR rate = (rule ->> 'rate')::numeric)
        AND (rule -> 'zones' IS NULL OR rule -> 'zones' ? zone)
        AND (rule -> 'operations' IS NULL OR rule -> 'operations' ? operation)
        AND NOT operation = ANY (except_values)
    )
    FROM ruled WHERE rule ->> 'kind' = 'vat'
  )
  SELECT coalesce(jsonb_object_agg(key, coalesce(amount, 0)), '{}') INTO exact FROM computed;

  -- What the user gave. The annual return belongs to the exercise, whatever period draws on it.
  exact := exact || coalesce((
    SELECT jsonb_object_agg(i.form_code || ':' || i.cell_ref, i.amount)
    FROM public.fiscal_input i JOIN public.ref_fiscal_form form ON form.code = i.form_code
    WHERE i.form_code = ANY (forms) AND i.amount IS NOT NULL
      AND i.period_id = CASE WHEN i.form_code = ANY ($2) THEN $1 ELSE exercise.id END), '{}');

  -- Totals follow from exact cents. Then the lines of each are rounded, the widest takes the rest:
  -- so the balance sheet balances, and the result is the same wherever it stands.
  FOR cell IN SELECT form_code || ':' || cell_ref AS key, rule FROM unnest(cells)
    WHERE rule ->> 'kind' = 'total' ORDER BY calc_order
  LOOP
    exact := exact || jsonb_build_object(cell.key, (
      SELECT sum((term ->> 'sign')::integer
        * coalesce((exact ->> ((term ->> 'form') || ':' || (term ->> 'ref')))::numeric, 0))
      FROM jsonb_array_elements(cell.rule -> 'terms') AS term));
  END LOOP;
  FOR cell IN SELECT form_code || ':' || cell_ref AS key, rule FROM unnest(cells)
    WHERE rule ->> 'kind' = 'total' ORDER BY calc_order DESC
  LOOP
    IF NOT printed ? cell.key THEN
      printed := printed || jsonb_build_object(cell.key, round((exact -> cell.key)::numeric));
    END IF;
    rest := (printed -> cell.key)::numeric;
    widest := NULL;
    width := 0;
    FOR term IN
      SELECT (t ->> 'form') || ':' || (t ->> 'ref') AS key, (t ->> 'sign')::integer AS sign
      FROM jsonb_array_elements(cell.rule -> 'terms') AS t
    LOOP
      IF NOT printed ? term.key THEN
        value := coalesce((exact ->> term.key)::numeric, 0);
        printed := printed || jsonb_build_object(term.key, round(value));
        -- A line that only repeats another total has its value from there.
        IF abs(value) > width AND NOT EXISTS (
          SELECT FROM unnest(cells) WHERE form_code || ':' || cell_ref = term.key
            AND rule ->> 'kind' = 'total' AND jsonb_array_length(rule -> 'terms') = 1)
        THEN
          widest := term.key;
          width := abs(value);
          cell.rule := cell.rule || jsonb_build_object('sign', term.sign);
        END IF;
      END IF;
      rest := rest - term.sign * (printed ->> term.key)::numeric;
    END LOOP;
    IF rest <> 0 AND widest IS NOT NULL THEN
      printed := printed || jsonb_build_object(widest,
        (printed -> widest)::numeric + (cell.rule -> 'sign')::integer * rest);
    END IF;
  END LOOP;

  FOR cell IN
    SELECT c.*, c.form_code || ':' || c.cell_ref AS key, rule ->> 'kind' AS kind,
      i.amount AS given, i.text_value,
      coalesce(c.cross_refs ->> 'value_unit' = 'percent', false) AS is_percent
    FROM unnest(cells) c
    LEFT JOIN public.fiscal_input i ON i.form_code = c.form_code AND i.cell_ref = c.cell_ref
      AND i.period_id = CASE WHEN c.form_code = ANY ($2) THEN $1 ELSE exercise.id END
    WHERE (rule IS NOT NULL OR i.cell_ref IS NOT NULL) AND rule ->> 'kind' <> 'due_day'
    ORDER BY c.calc_order, c.form_code, c.display_order
  LOOP
    IF printed ? cell.key THEN
      value := (printed ->> cell.key)::numeric;
    ELSIF cell.given IS NOT NULL THEN
      value := CASE WHEN cell.is_percent THEN cell.given ELSE round(cell.given) END;
    ELSIF cell.kind = 'cells' THEN
      value := (
        SELECT sum((t ->> 'sign')::integer
          * coalesce((printed ->> ((t ->> 'form') || ':' || (t ->> 'ref')))::numeric, 0))
        FROM jsonb_array_elements(cell.rule -> 'terms') AS t
        WHERE coalesce(t ->> 'regime', regime) = regime);
      value := greatest(coalesce(value, 0), (cell.rule -> 'min')::numeric);
    ELSIF cell.kind = 'rate' THEN
      value := round(coalesce((printed ->> (cell.form_code || ':' || (cell.rule ->> 'ref')))::numeric, 0)
        * (cell.rule -> 'percent')::numeric / 100);
    ELSIF cell.kind = 'previous' THEN
      value := coalesce((
        SELECT coalesce((d.payload_json -> source -> (cell.rule ->> 'ref') ->> 'amount')::numeric, 0)
        FROM public.fiscal_declaration d JOIN public.period p ON p.id = d.period_id,
          coalesce(cell.rule ->> 'form', cell.form_code) AS source
        WHERE d.payload_json ? source AND d.state IN ('SUBMITTED', 'RECTIFIED')
          AND p.end_date < target.end_date
        ORDER BY p.end_date DESC, d.submitted_at DESC LIMIT 1),
        round((exact ->> cell.key)::numeric));
    ELSIF cell.rule ->> 'measure' = 'vat' AND cell.kind = 'instalment' THEN
      value := (printed ->> (cell.form_code || ':' || (cell.rule ->> 'ref')))::numeric;
      value := CASE WHEN value < 1000 THEN 0 ELSE round(value * CASE WHEN EXISTS (
        SELECT FROM public.fiscal_declaration d WHERE d.period_id = $1 AND d.form_code = cell.form_code
          AND state IN ('SUBMITTED', 'RECTIFIED')) THEN 0.40 ELSE 0.55 END) END;
    ELSIF cell.kind = 'instalment' THEN
      IF basis IS NULL THEN
        SELECT * INTO basis FROM public.instalment_basis($1);
      END IF;
      value := CASE cell.rule ->> 'measure'
        WHEN 'rank' THEN basis.rank
        WHEN 'last_tax' THEN round(basis.last_tax)
        WHEN 'former_tax' THEN round(basis.former_tax)
        ELSE public.instalment_due(
          (printed ->> (cell.form_code || ':rang'))::integer,
          coalesce((exact ->> (cell.form_code || ':impot_reference'))::numeric, basis.last_tax),
          coalesce((exact ->> (cell.form_code || ':impot_precedent'))::numeric, basis.former_tax))
        END;
    ELSIF cell.kind = 'reduced_rate' THEN
      value := CASE WHEN public.corporate_tax(100, 1) < 25 THEN 1 ELSE 0 END * CASE
        WHEN cell.rule ? 'ref' THEN least(round(42500 * years),
          (printed ->> (cell.form_code || ':' || (cell.rule ->> 'ref')))::numeric)
        ELSE 1 END;
    ELSIF cell.kind = 'nothing' THEN
      value := CASE WHEN EXISTS (
        SELECT FROM jsonb_each(printed) AS other, unnest(cells) AS box
        WHERE other.key = box.form_code || ':' || box.cell_ref AND box.form_code = cell.form_code
          AND box.row_type <> 'EDI_ONLY' AND other.value NOT IN ('0', 'null')
      ) THEN 0 ELSE 1 END;
    ELSE
      value := round((exact ->> cell.key)::numeric);
    END IF;
    -- What rests on an unknown amount is unknown too: zero would look like a figure.
    IF value IS NULL AND cell.kind = 'instalment' OR cell.kind = 'cells' AND EXISTS (
      SELECT FROM jsonb_array_elements(cell.rule -> 'terms') AS t
      WHERE (t ->> 'form') || ':' || (t ->> 'ref') = ANY (unknown)
    ) THEN
      value := NULL;
      unknown := unknown || cell.key;
    END IF;
    printed := printed || jsonb_build_object(cell.key, value);
    RETURN QUERY SELECT cell.form_code, cell.cell_ref, value, cell.text_value;
  END LOOP;
END $$;

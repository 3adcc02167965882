-- What the books hold of each account of the bank until the end of a day, by the day that brought it: approved
-- entries, and what statements tell that waits to be explained or approved.
CREATE FUNCTION bank_held(until date) RETURNS TABLE (account text, day date, amount numeric)
LANGUAGE sql STABLE AS $$
  -- Opening balances name an account of the books alone.
  SELECT coalesce(bank_account_id, (
    SELECT id FROM public.bank_account
    ORDER BY (rtrim(fec_account, '0') = rtrim(account_code, '0')) IS TRUE DESC, fec_account IS NULL DESC, created_at, id LIMIT 1)),
    held.day, held.amount
  FROM (
    SELECT bank_account_id, account_code, h.entry_date AS day, sum(debit - credit) AS amount
    -- Chosen first: one look at all lines is quicker than one for each entry of a year.
    FROM (SELECT * FROM public.journal_entry_line WHERE account_code LIKE '512%' OFFSET 0) l
    JOIN public.journal_entry_header h ON h.id = l.header_id
    WHERE h.decision = 'APPROVED' AND h.entry_date <= $1
      AND h.id NOT IN (SELECT public.repeated_balances())
    GROUP BY bank_account_id, account_code, h.entry_date
    UNION ALL
    SELECT t.bank_account_id, NULL, t.value_date, t.amount
    FROM public.bank_transaction t
    JOIN public.document statement ON statement.id = t.document_id
      AND public.counts(statement)
    LEFT JOIN public.journal_entry_header h ON h.id = t.header_id
    WHERE (h.decision = 'APPROVED') IS NOT TRUE
      AND t.value_date BETWEEN (SELECT public.movements_begin()) AND $1
      -- What another statement tells too happened once, unless somebody says otherwise. Banks word it in many ways.
      AND NOT (
        (statement.blocking_reasons @@ '$.code like_regex "duplicate"') IS TRUE
        AND (SELECT count(*) FROM public.bank_transaction alike
          WHERE alike.document_id = t.document_id AND alike.value_date = t.value_date AND alike.amount = t.amount
            AND alike.id <= t.id)
        <= (SELECT count(*) FROM public.bank_transaction same
          WHERE same.bank_account_id = t.bank_account_id AND same.value_date = t.value_date
            AND same.amount = t.amount AND public.counts_before(same, statement)))
  ) held
$$;

-- What the company has in the bank at the end of a day: what the books hold, and what statements tell that
-- waits to be explained or approved.
CREATE FUNCTION bank_balance(day date) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT sum(amount)
  FROM (
    SELECT l.debit - l.credit AS amount
    -- Chosen first: one look at all lines is quicker than one for each entry of a year.
    FROM (SELECT * FROM public.journal_entry_line WHERE account_code LIKE '512%' OFFSET 0) l
    JOIN public.journal_entry_header h ON h.id = l.header_id
    WHERE h.decision = 'APPROVED' AND h.entry_date <= $1
      AND h.id NOT IN (SELECT public.repeated_balances())
    UNION ALL
    SELECT t.amount
    FROM public.bank_transaction t
    JOIN public.document statement ON statement.id = t.document_id
      AND statement.stage NOT IN ('rejected', 'reversed', 'cancelled')
    LEFT JOIN public.journal_entry_header h ON h.id = t.header_id
    WHERE (h.decision = 'APPROVED') IS NOT TRUE
      AND t.value_date BETWEEN (SELECT public.movements_begin()) AND $1
      -- What an older statement tells too happened once, unless somebody says otherwise.
      AND NOT (
        (statement.blocking_reasons @@ '$.code like_regex "duplicate"') IS TRUE
        AND EXISTS (
          SELECT FROM public.bank_transaction same
          JOIN public.document older ON older.id = same.document_id
            AND older.stage NOT IN ('rejected', 'reversed', 'cancelled')
            AND (older.created_at, older.id) < (statement.created_at, statement.id)
          WHERE same.bank_account_id = t.bank_account_id AND same.value_date = t.value_date
            AND same.amount = t.amount AND lower(same.label) = lower(t.label)))
  ) movements
$$;

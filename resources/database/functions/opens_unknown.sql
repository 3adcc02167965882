-- An account's first statement, whose movements begin on this day, opens with other money than the books tell:
-- months of the account came before it. False where the books tell the same; null for one that opens with
-- nothing, which is new.
CREATE FUNCTION opens_unknown(account bank_account, statement_id text, day date) RETURNS boolean
LANGUAGE sql STABLE AS $$
  SELECT nullif(told, 0) <> (
    SELECT coalesce(sum(debit - credit), 0)
    FROM public.journal_entry_header h JOIN public.journal_entry_line l ON header_id = h.id
    LEFT JOIN public.document d ON d.id = source_doc_id
    WHERE decision <> 'REJECTED' AND account_code LIKE '512%' AND (bank_account_id = $1.id
        -- Opening balances name an account of the books alone.
        OR bank_account_id IS NULL AND (rtrim(account_code, '0') = rtrim(coalesce($1.fec_account, '512'), '0')
          OR (SELECT count(*) FROM public.bank_account) = 1))
      AND (entry_date < $3 OR entry_date = $3 AND (journal_code = 'AN' OR d.nature = 'OPENING_BALANCES')
        AND d.stage IS DISTINCT FROM 'reversed')
      AND h.id NOT IN (SELECT public.repeated_balances()))
  FROM public.opens_with($2) AS told
$$;

-- What one euro of the charges in an entry came to with its VAT: 1.20 where 20 % was billed, 1 where
-- the buyer owes the tax himself.
CREATE FUNCTION with_vat(header_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT 1 + coalesce(sum(debit - credit) FILTER (WHERE account_code LIKE '445%')
    / nullif(sum(debit - credit) FILTER (WHERE account_code ~ '^[26]'), 0), 0)
  FROM public.journal_entry_line WHERE journal_entry_line.header_id = $1
$$;

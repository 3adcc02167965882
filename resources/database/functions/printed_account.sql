-- The bank account whose IBAN invoices print: the oldest open one.
CREATE FUNCTION printed_account() RETURNS text LANGUAGE sql STABLE AS $$
  SELECT id FROM public.bank_account WHERE is_active AND iban IS NOT NULL ORDER BY created_at, id LIMIT 1
$$;

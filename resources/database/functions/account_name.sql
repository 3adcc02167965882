-- What lists call an account: where another one has the same label, the end of its IBAN tells them apart.
CREATE FUNCTION account_name(account bank_account) RETURNS text LANGUAGE sql STABLE AS $$
  SELECT concat_ws(' ', account.label, (
    SELECT right(account.iban, 4) FROM public.bank_account other
    WHERE other.id <> account.id AND lower(other.label) = lower(account.label) LIMIT 1))
$$;

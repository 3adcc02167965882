-- "2 400,00 €", as screens write it: for names in lists.
CREATE FUNCTION euros(amount numeric) RETURNS text LANGUAGE sql IMMUTABLE AS $$
  SELECT translate(to_char(amount, 'FM999,999,999,990.00'), ',.', chr(160) || ',') || chr(160) || '€'
$$;

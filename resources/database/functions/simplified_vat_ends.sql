-- The first day without the simplified regime of VAT.
CREATE FUNCTION simplified_vat_ends() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT coalesce(min(valid_from), 'infinity') FROM public.ref_law WHERE name = 'simplified_vat_sales' AND value = 0
$$;

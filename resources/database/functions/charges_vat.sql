-- Whether the company charges VAT on a day: it may have left its franchise, or entered it, within a year.
CREATE FUNCTION charges_vat(day date) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT coalesce((SELECT assujetti_tva <> coalesce($1 < tva_depuis, false) FROM public.fiscal_settings), true)
$$;

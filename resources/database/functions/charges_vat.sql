-- Whether the company charges VAT on a day: it may have left its franchise, or entered it, within a year.
CREATE FUNCTION charges_vat(day date) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT coalesce((
    SELECT CASE WHEN assujetti_tva THEN ($1 < tva_depuis) IS NOT TRUE
      -- Between two times in franchise, or before its only one.
      ELSE ($1 < tva_depuis) IS TRUE AND ($1 < (metadata #>> '{former,taxed,since}')::date) IS NOT TRUE END
    FROM public.fiscal_settings), true)
$$;

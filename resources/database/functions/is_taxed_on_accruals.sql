-- Whether a company is taxed on what it billed and bought by a day, with what was left in stock then: not on money that
-- came in alone (micro regime), nor on that less what was paid.
CREATE FUNCTION is_taxed_on_accruals(day date) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT coalesce(regime_fiscal <> 'MICRO' AND NOT (regime_imposition = 'IR' AND categorie_activite IN ('BNC', 'SCI')), false)
  FROM public.settings_on($1)
$$;

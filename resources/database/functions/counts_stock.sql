-- Whether what is left in stock when a day ends changes the profit that is taxed: not where only money that came in
-- counts (micro regime), nor where it counts less what was paid.
CREATE FUNCTION counts_stock(day date) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT coalesce(regime_fiscal <> 'MICRO' AND NOT (regime_imposition = 'IR' AND categorie_activite IN ('BNC', 'SCI')), false)
  FROM public.settings_on($1)
$$;

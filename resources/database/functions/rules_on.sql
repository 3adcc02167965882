-- What the company has to file by its taxes and its legal form of a day.
CREATE FUNCTION rules_on(day date) RETURNS SETOF ref_fiscal_obligation_rule LANGUAGE sql STABLE AS $$
  SELECT rule.* FROM public.settings_on($1) settings JOIN public.ref_fiscal_obligation_rule rule
    ON rule.is_active AND NOT rule.is_optional
    AND $1 BETWEEN coalesce(valid_from, '-infinity') AND coalesce(valid_to, 'infinity')
    AND (rule.regime_imposition IS NULL OR settings.regime_imposition = ANY (rule.regime_imposition))
    AND (rule.regime_fiscal IS NULL OR settings.regime_fiscal = ANY (rule.regime_fiscal))
    AND (rule.categorie_activite IS NULL OR settings.categorie_activite = ANY (rule.categorie_activite))
    AND (rule.legal_form IS NULL OR settings.legal_form = ANY (rule.legal_form)
      OR settings.legal_form IS NULL AND rule.legal_form = '{}')
    AND (rule.assujetti_tva IS NULL OR rule.assujetti_tva = settings.assujetti_tva)
    AND (rule.periodicite_tva IS NULL OR rule.periodicite_tva = settings.regime_tva)
  -- Nothing is due before anything was told.
  WHERE settings.regime_imposition IS NOT NULL
$$;

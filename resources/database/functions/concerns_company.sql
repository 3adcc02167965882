-- Whether the company has to file what a rule names, by its taxes and its legal form.
CREATE FUNCTION concerns_company(rule ref_fiscal_obligation_rule) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT rule.is_active AND NOT rule.is_optional AND EXISTS (
    SELECT FROM public.fiscal_settings settings LEFT JOIN public.company ON true
    WHERE (rule.regime_imposition IS NULL OR settings.regime_imposition = ANY (rule.regime_imposition))
      AND (rule.regime_fiscal IS NULL OR settings.regime_fiscal = ANY (rule.regime_fiscal))
      AND (rule.categorie_activite IS NULL OR settings.categorie_activite = ANY (rule.categorie_activite))
      AND (rule.legal_form IS NULL OR company.legal_form = ANY (rule.legal_form)
        OR company.legal_form IS NULL AND rule.legal_form = '{}')
      AND (rule.assujetti_tva IS NULL OR rule.assujetti_tva = settings.assujetti_tva)
      AND (rule.periodicite_tva IS NULL OR rule.periodicite_tva = settings.regime_tva))
$$;

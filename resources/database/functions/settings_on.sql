-- How the company was taxed on a day, and who it was then: always one row, empty before anything was told. What a
-- choice replaced stands in metadata.former, newest first, and counts until its day, or that of a newer one; without
-- a day it was a mistake.
-- Years that were filed or closed before a change keep theirs.
CREATE FUNCTION settings_on(day date) RETURNS TABLE (
  regime_imposition text, regime_fiscal text, categorie_activite text, caisse_retraite text,
  assujetti_tva boolean, regime_tva text, ventes_exonerees boolean, zone_geo text, reduced_rate boolean,
  legal_form text, manager text, address jsonb)
LANGUAGE sql STABLE AS $$
  WITH RECURSIVE former AS (
    SELECT key AS setting, value AS choice, 1 AS depth, date 'infinity' AS ended
    FROM public.fiscal_settings, jsonb_each(metadata -> 'former') WHERE key <> 'taxed'
    UNION ALL
    SELECT setting, choice -> 'before', depth + 1, least(ended, (choice ->> 'until')::date) FROM former
    WHERE choice ? 'before' AND coalesce((choice ->> 'until')::date > $1, true)
  ), replaced AS (
    SELECT DISTINCT ON (setting) setting, choice -> 'was' AS was FROM former
    WHERE (choice ->> 'until')::date > $1 AND (choice ->> 'until')::date < ended ORDER BY setting, depth DESC
  ), present AS (
    SELECT coalesce(to_jsonb(settings), '{}') || jsonb_build_object(
      'regime_tva', coalesce(metadata #>> '{former,taxed,regime}', settings.regime_tva),
      'reduced_rate', metadata -> 'reduced_rate') || (
        SELECT coalesce(jsonb_object_agg(key, value), '{}') FROM (
          SELECT jsonb_build_object('legal_form', legal_form, 'address', address,
            'manager', metadata -> 'company' -> 'representatives' -> 0 -> 'full_name') AS own
          FROM public.company) AS company, jsonb_each(own)) AS told
    FROM (SELECT) AS always LEFT JOIN public.fiscal_settings settings ON true
  ), exercise AS (
    SELECT metadata ->> 'regime_fiscal' AS annual_return, metadata -> 'settings' AS kept,
      start_date, to_char(end_date, 'MM-DD') = '12-31' AS is_calendar_year
    FROM public.period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date
  )
  SELECT counted.regime_imposition, coalesce(annual_return, counted.regime_fiscal), counted.categorie_activite,
    counted.caisse_retraite, public.charges_vat($1),
    CASE WHEN NOT public.charges_vat($1) THEN 'FRANCHISE'
      WHEN counted.regime_tva = 'SIMPLIFIE' AND is_calendar_year AND start_date >= public.simplified_vat_ends()
        THEN 'TRIMESTRIEL'
      ELSE counted.regime_tva END,
    counted.ventes_exonerees, counted.zone_geo, counted.reduced_rate, counted.legal_form, counted.manager, counted.address
  FROM present LEFT JOIN exercise ON true CROSS JOIN LATERAL jsonb_to_record(
    told || (SELECT coalesce(jsonb_object_agg(setting, was), '{}') FROM replaced) || coalesce(kept, '{}')) AS counted (
      regime_imposition text, regime_fiscal text, categorie_activite text, caisse_retraite text,
      regime_tva text, ventes_exonerees boolean, zone_geo text, reduced_rate boolean, legal_form text, manager text, address jsonb)
$$;

-- The days on which a setting of the company changed; the last one, infinity, stands for the present settings.
CREATE FUNCTION settings_turns() RETURNS SETOF date LANGUAGE sql STABLE AS $$
  SELECT tva_depuis FROM public.fiscal_settings WHERE tva_depuis IS NOT NULL
  UNION SELECT (metadata #>> '{former,taxed,since}')::date FROM public.fiscal_settings
    WHERE metadata #>> '{former,taxed,since}' IS NOT NULL
  UNION SELECT (turn #>> '{}')::date
    FROM public.fiscal_settings, jsonb_path_query(metadata, '$.former.**.until') AS turn
  UNION SELECT unnest(ARRAY[start_date, end_date + 1]) FROM public.period
    WHERE type = 'EXERCICE' AND metadata ? 'settings'
  UNION SELECT 'infinity'
$$;

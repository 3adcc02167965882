-- Capital of loans that falls due more than a year after a period, by their schedules. Null where these don't
-- account for all that is owed.
CREATE FUNCTION loans_beyond(period_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT CASE WHEN owed = 0 THEN 0 WHEN abs(owed - planned) < 1 THEN round(beyond) END
  FROM (
    SELECT coalesce(-sum(balance), 0) AS owed FROM public.form_lines($1, true)
    WHERE account_code LIKE '16%' AND account_code !~ '^16(88|9)'
  ) AS held, (
    SELECT sum(capital) AS planned,
      coalesce(sum(capital) FILTER (WHERE day > p.end_date + interval '1 year'), 0) AS beyond
    FROM public.period p, public.document contract JOIN public.source_file f ON f.id = source_file_id,
      jsonb_array_elements(extract_json -> 'echeances') AS part, LATERAL (
        SELECT (part ->> 'date_echeance')::date AS day, (part ->> 'montant_capital')::numeric AS capital) AS due
    WHERE p.id = $1 AND nature = 'ENGAGEMENT' AND extract_json ->> 'type_engagement' = 'emprunt'
      AND public.counts(contract) AND day > p.end_date
  ) AS schedule
$$;

-- The balance that a statement prints for this day is the one it opens with, before the movements of the day. It
-- stands before all of them, or after all where the list runs backwards.
CREATE FUNCTION opens_day(statement_id text, day date) RETURNS boolean LANGUAGE sql STABLE AS $$
  WITH operation AS (
    SELECT place, (one->>'date_operation')::date AS happened, one->>'type' = 'SOLDE' AS is_balance
    FROM public.document d JOIN public.source_file file ON file.id = d.source_file_id
    CROSS JOIN jsonb_array_elements(file.extract_json->'operations') WITH ORDINALITY AS each (one, place)
    WHERE d.id = $1
  ), balance AS (
    SELECT min(place) AS first, max(place) AS last FROM operation WHERE is_balance AND happened = $2
  )
  SELECT NOT EXISTS (SELECT FROM operation WHERE happened < $2) AND (
    NOT EXISTS (SELECT FROM operation WHERE NOT is_balance AND place < last)
    OR EXISTS (SELECT FROM operation WHERE happened > $2 AND place < first)
      AND NOT EXISTS (SELECT FROM operation WHERE NOT is_balance AND place > first))
  FROM balance
$$;

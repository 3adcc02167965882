-- The two exercises that an instalment of corporate tax rests on: the last one ("back" 1), which closed at
-- least 24 days before the 15th of the quarter's last month, and the one before. What lies before the
-- first exercise here is known by its last day alone.
CREATE FUNCTION taxed_exercises(period_id text)
RETURNS TABLE (back integer, id text, start_date date, end_date date)
LANGUAGE sql STABLE AS $$
  WITH closed AS (
    SELECT row_number() OVER (ORDER BY exercise.end_date DESC)::integer AS back, exercise.*
    FROM public.period instalment JOIN public.period exercise ON exercise.type = 'EXERCICE'
      AND exercise.end_date
        <= date_trunc('quarter', instalment.end_date) + interval '1 month 18 days'
    WHERE instalment.id = $1
    ORDER BY exercise.end_date DESC LIMIT 2
  )
  SELECT back, id, start_date, end_date FROM closed
  UNION ALL
  SELECT back, NULL, NULL, (first_day - interval '1 year' * (back - 1 - known))::date - 1
  FROM (SELECT count(*)::integer AS known, coalesce(min(closed.start_date),
      (SELECT min(period.start_date) FROM public.period WHERE type = 'EXERCICE')) AS first_day
    FROM closed) AS books, generate_series(known + 1, 2) AS back
$$;

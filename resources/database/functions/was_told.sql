-- The owner said who declares this period, or one of its kind before it with all that follows in the exercise. What
-- was said of a whole exercise is in kept_here().
CREATE FUNCTION was_told(asked period) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT asked.metadata ? 'told' OR EXISTS (
    SELECT FROM public.period told
    JOIN public.period exercise ON exercise.type = 'EXERCICE'
      AND told.end_date BETWEEN exercise.start_date AND exercise.end_date
      AND asked.end_date BETWEEN exercise.start_date AND exercise.end_date
    WHERE told.type = asked.type AND told.end_date < asked.end_date AND told.metadata->>'told' = 'onwards')
$$;

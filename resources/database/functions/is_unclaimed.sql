-- Somebody else may have kept this period: it lies before the work here, or its return was due before the
-- company came and none was made here since. Its owner is asked; until he says, nobody is late with it. Each
-- call costs: ask for open periods only.
CREATE FUNCTION is_unclaimed(asked period) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT asked.stage = 'open' AND NOT asked.managed_externally AND NOT asked.metadata ? 'kept_here' AND (
    asked.end_date < public.work_begins()
    OR asked.type <> 'EXERCICE' AND EXISTS (
      SELECT FROM public.company
      JOIN public.period exercise ON exercise.type = 'EXERCICE'
        AND company.created_at::date BETWEEN exercise.start_date AND exercise.end_date
        AND asked.end_date BETWEEN exercise.start_date AND exercise.end_date
      WHERE company.created_at::date > (
          SELECT max(due_date) FROM public.fiscal_obligation WHERE period_id = asked.id)
        AND NOT EXISTS (SELECT FROM public.fiscal_declaration
          JOIN public.period declared ON declared.id = period_id
          WHERE declared.type = asked.type
            AND declared.end_date BETWEEN exercise.start_date AND asked.end_date)))
$$;

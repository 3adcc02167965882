-- Its return was due before the company was made here, and none was made here since: another program, or an
-- accountant, may have filed it: its owner is asked, and isn't late with it until he says. Balances brought along in
-- the middle of an exercise say by their day how far somebody else went.
CREATE FUNCTION was_due_before_company(asked period) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT asked.stage = 'open' AND NOT asked.managed_externally AND asked.type <> 'EXERCICE'
    AND NOT asked.end_date <@ public.kept_here() AND NOT public.was_told(asked) AND EXISTS (
      SELECT FROM public.company
      JOIN public.period exercise ON exercise.type = 'EXERCICE'
        AND asked.end_date BETWEEN exercise.start_date AND exercise.end_date
      WHERE company.created_at::date > (
          SELECT max(due_date) FROM public.fiscal_obligation
          WHERE period_id = asked.id AND status <> 'EXEMPT')
        AND NOT EXISTS (SELECT FROM public.fiscal_declaration
          JOIN public.period declared ON declared.id = period_id
          WHERE declared.type = asked.type
            AND declared.end_date BETWEEN exercise.start_date AND asked.end_date)
        AND coalesce(public.balances_begin() NOT BETWEEN exercise.start_date + 1 AND asked.end_date, true))
$$;

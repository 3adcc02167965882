-- Somebody else may have kept this period, since it lies before the work here. Its owner is asked; until he
-- says, nobody is late with it. A return that was still to come when the company was made here is due all the
-- same, and nobody asks about one that was never due. Each call costs: ask for open periods only, and for several say
-- since when there is work here.
CREATE FUNCTION is_unclaimed(asked period, begins date DEFAULT NULL) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT asked.stage = 'open' AND NOT asked.managed_externally AND asked.end_date < coalesce(begins, public.work_begins())
    AND (asked.type = 'EXERCICE' OR NOT public.was_told(asked) AND coalesce((
      SELECT max(due_date) < (SELECT created_at::date FROM public.company) FROM public.fiscal_obligation
      WHERE period_id = asked.id AND status <> 'EXEMPT'), false))
$$;

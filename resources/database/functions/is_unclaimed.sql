-- Somebody else may have kept this period, since it lies before the work here. Its owner is asked; until he
-- says, nobody is late with it. Each call costs: ask for open periods only.
CREATE FUNCTION is_unclaimed(asked period) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT asked.stage = 'open' AND NOT asked.managed_externally AND asked.end_date < public.work_begins()
$$;

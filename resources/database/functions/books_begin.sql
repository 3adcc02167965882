-- Entries are kept here from this day on: what was earned, spent and paid before stands in the opening balances, or
-- in the books of exercises that somebody else kept.
CREATE FUNCTION books_begin() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT greatest('-infinity', public.balances_begin(),
    (SELECT min(start_date) FROM public.period WHERE type = 'EXERCICE' AND NOT managed_externally))
$$;

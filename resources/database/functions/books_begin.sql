-- What was earned, spent and written off up to this day stands in the opening balances.
CREATE FUNCTION books_begin() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT greatest('-infinity',
    (SELECT max(doc_date) FROM public.document
     WHERE nature = 'OPENING_BALANCES' AND stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')),
    (SELECT min(start_date) FROM public.period WHERE type = 'EXERCICE' AND NOT managed_externally))
$$;

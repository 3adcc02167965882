-- The day from which the books of a company that sold and bought before are kept here. None where all of them are here.
-- Another program's file holds the sales that came after its last payment, too.
CREATE FUNCTION taken_over_on() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT greatest(
    (SELECT max(last_day) + 1 FROM public.missing_months()),
    CASE WHEN movements > books THEN public.papers_begin()
      WHEN public.founding_day() IS NULL THEN nullif(books, '-infinity') END)
  FROM (SELECT public.movements_begin() AS movements, public.books_begin() AS books) AS begun
$$;

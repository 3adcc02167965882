-- The day from which the books of a company that sold and bought before are kept here. None where all of them are here.
CREATE FUNCTION taken_over_on() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT greatest(
    (SELECT max(last_day) + 1 FROM public.missing_months()),
    CASE WHEN public.founding_day() IS NULL THEN nullif(public.books_begin(), '-infinity') END)
$$;

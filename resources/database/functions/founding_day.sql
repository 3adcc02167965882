-- The first day of a company all of whose books are here: what its founders paid before is booked on it. None
-- where balances were brought along, or should be.
CREATE FUNCTION founding_day() RETURNS date LANGUAGE sql STABLE AS $$
  SELECT day FROM public.books_begin() AS day
  WHERE day <= (SELECT creation_date FROM public.company) AND public.balances_begin() IS NULL
$$;

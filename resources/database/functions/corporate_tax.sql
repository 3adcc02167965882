-- Tax on a profit made in this many years up to a day; null on one that nobody knows. The first 42 500 € of
-- twelve months bear 15 %, unless the company told that it had no right to that rate.
CREATE FUNCTION corporate_tax(profit numeric, years numeric, day date) RETURNS numeric
LANGUAGE sql STABLE AS $$
  SELECT CASE WHEN profit IS NOT NULL THEN
    greatest(profit, 0) * 0.25 - least(greatest(profit, 0), 42500 * years) * CASE
      WHEN (SELECT reduced_rate FROM public.settings_on(day)) IS FALSE THEN 0 ELSE 0.10 END
  END
$$;

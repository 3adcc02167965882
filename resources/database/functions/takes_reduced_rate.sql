-- Whether the profit of the exercise that ends on a day bears the reduced rate of corporate tax. Until the company tells,
-- it does where the books show no capital that is still owed.
CREATE FUNCTION takes_reduced_rate(day date) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT coalesce(reduced_rate, (SELECT unpaid <= 0 FROM public.capital_held($1))) FROM public.settings_on($1)
$$;

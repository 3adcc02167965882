-- Tax on a profit made in this many years up to a day; null on one that nobody knows. A first part of it bears the
-- reduced rate, where the company has a right to that.
CREATE FUNCTION corporate_tax(profit numeric, years numeric, day date) RETURNS numeric
LANGUAGE sql STABLE AS $$
  SELECT CASE WHEN profit IS NOT NULL THEN
    (greatest(profit, 0) * public.law('corporate_tax', day)
      - least(greatest(profit, 0), public.law('reduced_corporate_tax_profit', day) * years) * CASE
        WHEN public.takes_reduced_rate(day)
        THEN public.law('corporate_tax', day) - public.law('reduced_corporate_tax', day) ELSE 0 END) / 100
  END
$$;

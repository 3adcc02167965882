-- An instalment is a quarter of the last tax, and nothing when that was small. The first is due before the
-- last exercise is declared: it follows the one before, the second makes up for it. Null when a tax that
-- counts is not known.
CREATE FUNCTION instalment_due(rank integer, last_tax numeric, former_tax numeric, day date) RETURNS numeric
LANGUAGE sql STABLE AS $$
  SELECT CASE rank
    WHEN 0 THEN 0
    WHEN 1 THEN former
    WHEN 2 THEN CASE WHEN former >= 0 AND last >= 0 THEN greatest(2 * last - former, 0) END
    ELSE last END
  FROM (
    SELECT CASE WHEN last_tax <= least_tax THEN 0 ELSE round(last_tax / 4) END AS last,
      CASE WHEN former_tax <= least_tax THEN 0 ELSE round(former_tax / 4) END AS former
    FROM public.law('corporate_tax_instalments', day) AS least_tax
  ) AS quarter
$$;

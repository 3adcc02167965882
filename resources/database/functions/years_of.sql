-- Length of an exercise in years: by its months, or by days where it doesn't run by whole months.
CREATE FUNCTION years_of(first_day date, last_day date) RETURNS numeric
LANGUAGE sql IMMUTABLE AS $$
  SELECT CASE extract(day FROM span)
    WHEN 0 THEN extract(year FROM span) + extract(month FROM span) / 12
    ELSE (last_day + 1 - first_day) / 365.0 END
  FROM age(last_day + 1, first_day) AS span
$$;

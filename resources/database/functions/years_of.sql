-- Length of an exercise in years, by whole months and days.
CREATE FUNCTION years_of(first_day date, last_day date) RETURNS numeric
LANGUAGE sql IMMUTABLE AS $$
  SELECT extract(year FROM span) + extract(month FROM span) / 12 + extract(day FROM span) / 360
  FROM age(last_day + 1, first_day) AS span
$$;

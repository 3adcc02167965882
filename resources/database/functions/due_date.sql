-- The last day to file a form for a period that ends on a day; instalments of VAT have their own, see compute_due_date.
CREATE FUNCTION due_date(form_code text, end_date date) RETURNS date LANGUAGE sql STABLE AS $$
  SELECT CASE
    WHEN $1 = 'CA3' THEN date_trunc('month', $2) + interval '1 month'
      + make_interval(days => public.vat_due_day() - 1)
    WHEN $1 IN ('CA12', 'LIASSE_RN', 'LIASSE_RSI', '2065', '2065BIS', 'DAS2', 'DECLOYER') THEN
      CASE WHEN calendar_year THEN
        -- Second working day after 1 May.
        (SELECT day FROM generate_series(next_may + 1, next_may + 5, interval '1 day') AS day
         WHERE extract(isodow FROM day) < 6 ORDER BY day OFFSET 1 LIMIT 1)
      ELSE $2 + 1 + interval '3 months' - interval '1 day' END
    WHEN $1 = '2571' THEN date_trunc('quarter', $2) + interval '2 months 14 days'
    WHEN $1 = '2572' THEN
      CASE WHEN calendar_year THEN next_may + interval '14 days'
      ELSE date_trunc('month', $2) + interval '4 months 14 days' END
    WHEN $1 = 'DEPOT_COMPTES' THEN $2 + 1 + interval '7 months' - interval '1 day'
    WHEN $1 = 'REVENU_DIRIGEANT' THEN next_may + interval '30 days'
  END::date
  FROM (
    SELECT to_char($2, 'MM-DD') = '12-31' AS calendar_year,
      make_date(extract(year FROM $2)::integer + 1, 5, 1) AS next_may
  ) AS year
$$;

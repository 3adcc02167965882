CREATE FUNCTION compute_due_date(form_code text, period_id text) RETURNS date
LANGUAGE sql STABLE AS $$
  SELECT CASE
    WHEN $1 = 'CA3' THEN date_trunc('month', end_date) + interval '1 month'
      + make_interval(days => public.vat_due_day() - 1)
    -- Instalments fall in July and December: the next one that nobody filed, here or before the books came.
    WHEN $1 = '3514' THEN (
      SELECT due FROM (
        SELECT due, row_number() OVER (ORDER BY due) AS place
        FROM generate_series(date_trunc('month', start_date::timestamp), end_date, interval '1 month') AS day,
          CAST(day + make_interval(days => public.vat_due_day() - 1) AS date) AS due
        WHERE extract(month FROM day) IN (7, 12)) AS instalment
      -- Nothing is paid ahead of VAT while the company is in franchise.
      WHERE place > 1 OR due >= public.movements_begin() AND public.charges_vat(due) AND NOT EXISTS (
        SELECT FROM public.fiscal_declaration
        WHERE period_id = $2 AND fiscal_declaration.form_code = '3514'
          AND state IN ('SUBMITTED', 'RECTIFIED'))
      ORDER BY due LIMIT 1)
    WHEN $1 IN ('CA12', 'LIASSE_RN', 'LIASSE_RSI', '2065', '2065BIS', 'DAS2', 'DECLOYER') THEN
      CASE WHEN calendar_year THEN
        -- Second working day after 1 May.
        (SELECT day FROM generate_series(next_may + 1, next_may + 5, interval '1 day') AS day
         WHERE extract(isodow FROM day) < 6 ORDER BY day OFFSET 1 LIMIT 1)
      ELSE end_date + 1 + interval '3 months' - interval '1 day' END
    WHEN $1 = '2571' THEN date_trunc('quarter', end_date) + interval '2 months 14 days'
    WHEN $1 = '2572' THEN
      CASE WHEN calendar_year THEN next_may + interval '14 days'
      ELSE date_trunc('month', end_date) + interval '4 months 14 days' END
    WHEN $1 = 'DEPOT_COMPTES' THEN end_date + 1 + interval '7 months' - interval '1 day'
    WHEN $1 = 'REVENU_DIRIGEANT' THEN next_may + interval '30 days'
  END::date
  FROM (
    SELECT start_date, end_date, to_char(end_date, 'MM-DD') = '12-31' AS calendar_year,
      make_date(extract(year FROM end_date)::integer + 1, 5, 1) AS next_may
    FROM public.period WHERE id = $2
  ) AS period
$$;

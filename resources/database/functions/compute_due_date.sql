CREATE FUNCTION compute_due_date(form_code text, period_id text) RETURNS date
LANGUAGE sql STABLE AS $$
  SELECT CASE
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
    ELSE public.due_date($1, end_date) END
  FROM public.period WHERE id = $2
$$;

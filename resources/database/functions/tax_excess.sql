-- What was paid too much on the last tax declared, and kept for the instalments after it: each takes
-- what those before it have left.
CREATE FUNCTION tax_excess(period_id text) RETURNS numeric LANGUAGE sql STABLE AS $$
  WITH filed AS (
    SELECT d.form_code, d.period_id, end_date, submitted_at,
      jsonb_extract_path(payload_json, d.form_code) AS cells
    FROM public.fiscal_declaration d JOIN public.period p ON p.id = d.period_id
    -- What was filed stands until its correction is filed too.
    WHERE d.form_code IN ('2571', '2572') AND submitted_at IS NOT NULL AND state <> 'ARCHIVED'
  ),
  kept AS (
    SELECT end_date, (cells -> '13' ->> 'amount')::numeric AS amount
    FROM filed
    WHERE form_code = '2572' AND end_date < (SELECT end_date FROM public.period WHERE id = $1)
    ORDER BY end_date DESC, submitted_at DESC LIMIT 1
  )
  SELECT greatest(0, (SELECT amount FROM kept) - (
    SELECT coalesce(sum(least((cells -> '25' ->> 'amount')::numeric,
      (cells -> 'acompte' ->> 'amount')::numeric)), 0)
    FROM filed JOIN kept ON filed.end_date > kept.end_date
    WHERE form_code = '2571' AND filed.period_id <> $1))
$$;

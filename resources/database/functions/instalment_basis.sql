-- What an instalment of corporate tax rests on. It is paid on the 15th of the last month of its
-- quarter, the first one at least 24 days after the last exercise closed. "rank" counts from there;
-- "last_tax" and "former_tax" are the taxes on twelve months of the last exercise and of the one
-- before, as declared, else as the books stand; null when nothing is known of them.
CREATE FUNCTION instalment_basis(period_id text)
RETURNS TABLE (rank integer, last_tax numeric, former_tax numeric)
LANGUAGE sql STABLE AS $$
  WITH paid AS (
    SELECT (date_trunc('quarter', end_date) + interval '2 months 14 days')::date AS day
    FROM public.period WHERE id = $1
  ),
  exercise AS (
    SELECT id, start_date, end_date, public.years_of(start_date, end_date) AS years,
      row_number() OVER (ORDER BY end_date DESC) AS back
    FROM public.period, paid
    WHERE type = 'EXERCICE' AND end_date <= day - interval '1 month' + interval '4 days'
    ORDER BY end_date DESC LIMIT 2
  ),
  taxed AS (
    SELECT back, round(public.corporate_tax(coalesce(
      (SELECT (cells -> '103' ->> 'amount')::numeric + (cells -> 'base_25' ->> 'amount')::numeric
       FROM public.fiscal_declaration d JOIN public.period p ON p.id = d.period_id,
         jsonb_extract_path(payload_json, '2572') AS cells
       WHERE d.form_code = '2572' AND state IN ('SUBMITTED', 'RECTIFIED')
         AND p.end_date = exercise.end_date
       ORDER BY submitted_at DESC LIMIT 1),
      (SELECT sum(amount) FROM public.form_values(exercise.id, '{2065}')
       WHERE form_code = '2065' AND cell_ref IN ('benefice_15', 'benefice_25')
         AND EXISTS (SELECT FROM public.journal_entry_header h
           WHERE h.exercise_id = exercise.id AND h.decision = 'APPROVED'))
    ) / years, 1), 2) AS tax
    FROM exercise
  )
  SELECT coalesce((
      -- Quarters from the first payment day after the exercise to this one.
      SELECT 1 + (extract(year FROM day) * 4 + extract(quarter FROM day)
        - extract(year FROM earliest) * 4 - extract(quarter FROM earliest))::integer
      FROM paid, exercise, LATERAL (
        SELECT min(possible) AS earliest
        FROM generate_series(date_trunc('quarter', end_date) + interval '2 months 14 days',
          end_date + interval '8 months', interval '3 months') AS possible
        WHERE end_date <= possible - interval '1 month' + interval '4 days') AS first_day
      WHERE back = 1), 0),
    (SELECT tax FROM taxed WHERE back = 1),
    coalesce((SELECT tax FROM taxed WHERE back = 2), (
      -- Before its first exercise a company owed nothing.
      SELECT 0 FROM exercise, public.company WHERE back = 1 AND creation_date >= start_date))
$$;

-- What an instalment of corporate tax rests on. It is paid on the 15th of the last month of its
-- quarter; "rank" counts from the first such day after the last exercise. "last_tax" and "former_tax"
-- are the taxes on twelve months of the last exercise and of the one before: as declared, else as the
-- books stand, else as the user told it for any instalment; null when nothing is known of them.
CREATE FUNCTION instalment_basis(period_id text)
RETURNS TABLE (rank integer, last_tax numeric, former_tax numeric)
LANGUAGE sql STABLE AS $$
  WITH exercise AS (SELECT * FROM public.taxed_exercises($1)),
  taxed AS (
    SELECT back, coalesce(
      -- Under income tax the company itself owed none.
      (SELECT 0 FROM public.settings_on(exercise.end_date) WHERE regime_imposition = 'IR'),
      (SELECT round(public.corporate_tax(
         ((cells -> '103' ->> 'amount')::numeric + (cells -> 'base_25' ->> 'amount')::numeric)
           / public.years_of(exercise.start_date, exercise.end_date), 1, exercise.end_date), 2)
       FROM public.period balance CROSS JOIN public.return_cells(balance.id, '2572') AS cells
       WHERE balance.type = 'IS_SOLDE' AND balance.end_date = exercise.end_date
         AND EXISTS (SELECT FROM public.journal_entry_header h
           WHERE h.exercise_id = exercise.id AND h.decision = 'APPROVED')),
      (SELECT told.amount FROM public.fiscal_input told, public.taxed_exercises(told.period_id) AS meant
       WHERE told.form_code = '2571' AND meant.end_date = exercise.end_date
         AND told.cell_ref = CASE meant.back WHEN 1 THEN 'impot_reference' ELSE 'impot_precedent' END
       ORDER BY told.created_at DESC LIMIT 1),
      -- Before it existed the company owed nothing.
      (SELECT 0 FROM public.company WHERE creation_date > exercise.end_date)
    ) AS tax
    FROM exercise
  )
  SELECT coalesce((
      -- Quarters from the first payment day after the exercise to this one.
      SELECT 1 + (extract(year FROM p.end_date) * 4 + extract(quarter FROM p.end_date)
        - extract(year FROM earliest) * 4 - extract(quarter FROM earliest))::integer
      FROM public.period p, exercise, LATERAL (
        SELECT min(possible) AS earliest
        FROM generate_series(date_trunc('quarter', exercise.end_date) + interval '2 months 14 days',
          exercise.end_date + interval '8 months', interval '3 months') AS possible
        WHERE exercise.end_date <= possible - interval '1 month' + interval '4 days') AS first_day
      WHERE p.id = $1 AND back = 1), 0),
    (SELECT tax FROM taxed WHERE back = 1),
    (SELECT tax FROM taxed WHERE back = 2)
$$;

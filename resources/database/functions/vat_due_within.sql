-- Sums of VAT that a company with one return a year may have to pay within that year, as its returns and
-- the user tell them: its instalments, those of the year before, whose last one may come late, and the
-- balance of the last return.
CREATE FUNCTION vat_due_within(period_id text) RETURNS SETOF numeric LANGUAGE sql STABLE AS $$
  WITH year AS (
    SELECT former.id FROM public.period target JOIN public.period former ON former.type = 'TVA'
      AND former.end_date BETWEEN target.start_date - interval '1 year 1 day' AND target.end_date
    WHERE target.id = $1
  ), prepared AS (
    SELECT payable, (payload_json #>> '{CA12,57_TAXE,amount}')::numeric AS base
    FROM year JOIN public.fiscal_declaration d ON d.period_id = year.id
    WHERE form_code IN ('3514', 'CA12')
  ), last (base) AS (
    SELECT base FROM prepared
    UNION SELECT amount FROM year JOIN public.fiscal_input i ON i.period_id = year.id
    WHERE form_code = '3514' AND cell_ref = 'base'
  )
  SELECT payable FROM prepared
  UNION SELECT round(base * share) FROM last, unnest(ARRAY[0.55, 0.40]) AS share
$$;

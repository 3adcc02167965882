-- Sums of VAT that a company with one return a year may have to pay within that year: its instalments
-- and those of the year before, whose last one may come late, and the balance of the last return. What
-- is not known is left out.
CREATE FUNCTION vat_due_within(period_id text) RETURNS SETOF numeric LANGUAGE sql STABLE AS $$
  WITH year AS (
    SELECT $1 AS id, true AS is_last
    UNION ALL SELECT former.period_id, false FROM public.former_return($1, '{CA12}') AS former
  )
  SELECT amount FROM year, public.form_cell_values(year.id, '3514') AS cell
  WHERE cell_ref IN ('premier', 'second', 'a_payer') AND amount > 0
  UNION
  SELECT payable FROM year JOIN public.fiscal_declaration d ON d.period_id = year.id
  WHERE d.form_code = '3514' AND submitted_at IS NOT NULL AND state <> 'ARCHIVED' AND payable > 0
  UNION
  SELECT amount FROM year, LATERAL (
    SELECT (public.return_cells(year.id, 'CA12') -> '56_TAXE' ->> 'amount')::numeric AS amount) AS balance
  WHERE NOT is_last AND amount > 0
$$;

CREATE FUNCTION form_payable_amount(period_id text, form_code text) RETURNS numeric
LANGUAGE sql STABLE AS $$
  SELECT cell.amount
  FROM public.ref_fiscal_form form, public.form_cell_values($1, form.code) AS cell
  WHERE form.code = $2 AND cell.cell_ref = form.payable_cell
$$;

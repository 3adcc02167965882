-- What is left to pay with a return, below 0 what comes back: a correction tells the whole sum again, of
-- which the return before it was paid. Forms with a box for what was paid before have taken it off.
CREATE FUNCTION left_to_pay(filed fiscal_declaration) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT filed.payable - coalesce((
    SELECT former.payable FROM public.fiscal_declaration former
    WHERE former.id = filed.replaces_id AND NOT EXISTS (
      SELECT FROM public.ref_fiscal_form_cell cell
      WHERE cell.form_code = former.form_code AND rule ->> 'kind' = 'paid_before')), 0)
$$;

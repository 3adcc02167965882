-- What is left to pay with a return, below 0 what comes back: a correction tells the whole sum again, of
-- which some was paid with those before it. Forms with a box for what was paid before have taken it off.
CREATE FUNCTION left_to_pay(filed fiscal_declaration) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT filed.payable - CASE WHEN filed.replaces_id IS NULL OR EXISTS (
      SELECT FROM public.ref_fiscal_form_cell cell
      WHERE cell.form_code = filed.form_code AND rule ->> 'kind' = 'paid_before') THEN 0
    ELSE public.paid_with(ARRAY(
      SELECT former.id FROM public.fiscal_declaration former
      WHERE former.period_id = filed.period_id AND former.form_code = filed.form_code
        AND former.submitted_at IS NOT NULL AND former.created_at < filed.created_at),
      coalesce(filed.submitted_at, 'infinity')::date) END
$$;

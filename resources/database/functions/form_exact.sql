-- Cells of forms in exact cents, by "form:cell": what the entries give, and in its place what the user
-- gave. The annual return belongs to the exercise, whatever period asks for one of the "asked" forms.
CREATE FUNCTION form_exact(period_id text, exercise_id text, forms text[], asked text[]) RETURNS jsonb
LANGUAGE sql STABLE AS $$
  SELECT coalesce((
    SELECT jsonb_object_agg(form_code || ':' || cell_ref, coalesce(amount, 0))
    FROM public.form_amounts($1, $3)), '{}')
  || coalesce((
    SELECT jsonb_object_agg(given.form_code || ':' || given.cell_ref, given.amount)
    FROM public.fiscal_input given JOIN public.ref_fiscal_form form ON form.code = given.form_code
    WHERE given.form_code = ANY ($3) AND given.amount IS NOT NULL
      AND given.period_id = CASE WHEN given.form_code = ANY ($4) THEN $1 ELSE $2 END), '{}')
$$;

-- Values of one form as the books stand, in whole euros.
CREATE FUNCTION form_cell_values(period_id text, form_code text)
RETURNS TABLE (cell_ref text, amount numeric, text_value text)
LANGUAGE sql STABLE AS $$
  SELECT cell_ref, amount, text_value FROM public.form_values($1, ARRAY[$2]) AS value
  WHERE value.form_code = $2
$$;

-- The cells of forms for the days of a period, each with the rule of this company's kind: one that counts for
-- another tax or annual return alone leaves its cell without any.
CREATE FUNCTION form_cells(period_id text, form_codes text[]) RETURNS SETOF ref_fiscal_form_cell
LANGUAGE plpgsql STABLE AS $$
#variable_conflict use_column
DECLARE
  day date := (SELECT end_date FROM public.period WHERE id = $1);
  kind jsonb := (
    SELECT jsonb_build_array(coalesce(regime_imposition, 'IS'), coalesce(regime_fiscal, 'RSI'))
    FROM public.settings_on(day));
BEGIN
  RETURN QUERY SELECT * FROM public.ref_fiscal_form_cell
  WHERE form_code = ANY ($2) AND day BETWEEN valid_from AND valid_to AND (rule ? 'cases') IS NOT TRUE;
  RETURN QUERY SELECT own.*
  FROM public.ref_fiscal_form_cell cell, jsonb_populate_record(cell, jsonb_build_object('rule', (
    SELECT choice -> 'rule' FROM jsonb_array_elements(cell.rule -> 'cases') WITH ORDINALITY AS c (choice, place)
    WHERE choice -> 'for' <@ kind ORDER BY place LIMIT 1))) AS own
  WHERE cell.form_code = ANY ($2) AND day BETWEEN cell.valid_from AND cell.valid_to AND cell.rule ? 'cases';
END $$;

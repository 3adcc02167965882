-- The cells of forms for the days of a period, each with the rule of this company's kind: one that counts for
-- another tax or annual return alone leaves its cell without any.
CREATE FUNCTION form_cells(period_id text, form_codes text[]) RETURNS SETOF ref_fiscal_form_cell
LANGUAGE sql STABLE AS $$
  SELECT own.*
  FROM public.period target
  LEFT JOIN public.period exercise ON exercise.type = 'EXERCICE'
    AND target.end_date BETWEEN exercise.start_date AND exercise.end_date
  LEFT JOIN public.fiscal_settings settings ON true
  CROSS JOIN LATERAL (SELECT jsonb_build_array(coalesce(regime_imposition, 'IS'),
    coalesce(exercise.metadata ->> 'regime_fiscal', regime_fiscal, 'RSI')) AS kind) AS company
  JOIN public.ref_fiscal_form_cell cell ON target.end_date BETWEEN valid_from AND valid_to
  CROSS JOIN LATERAL jsonb_populate_record(cell, CASE WHEN cell.rule ? 'cases' THEN
    jsonb_build_object('rule', (
      SELECT choice -> 'rule' FROM jsonb_array_elements(cell.rule -> 'cases') WITH ORDINALITY AS c (choice, place)
      WHERE choice -> 'for' <@ kind ORDER BY place LIMIT 1)) ELSE '{}' END) AS own
  WHERE target.id = $1 AND cell.form_code = ANY ($2)
$$;

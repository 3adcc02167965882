-- What a return takes over from the last one, whatever the form of that was: the cell that "sources"
-- name in it. Where the books begin, what the account "opening" held; null when nobody knows.
CREATE FUNCTION taken_over(period_id text, rule jsonb) RETURNS numeric
LANGUAGE sql STABLE AS $$
  SELECT coalesce(
    (SELECT coalesce((public.return_cells(former.period_id, form) -> cell ->> 'amount')::numeric, 0)
     FROM jsonb_to_recordset(rule -> 'sources') AS source (form text, cell text)
     JOIN public.last_return($1,
       ARRAY(SELECT source ->> 'form' FROM jsonb_array_elements(rule -> 'sources') AS source),
       rule ? 'for_instalment'
     ) AS former ON former.form_code = form),
    CASE WHEN rule ? 'opening' THEN
      greatest(round(public.balance_before($1, rule ->> 'opening')), 0) END)
$$;

-- Forms with all that they draw on. Those of an annual return are fitted to each other: one of them alone
-- would round otherwise.
CREATE FUNCTION needed_forms(period_id text, form_codes text[]) RETURNS text[]
LANGUAGE sql STABLE AS $$
  WITH RECURSIVE needed (code) AS (
    SELECT unnest($2)
    UNION
    SELECT found.code
    FROM needed, LATERAL (
      SELECT term ->> 'form' AS code
      FROM public.form_cells($1, ARRAY[needed.code]), jsonb_array_elements(rule -> 'terms') AS term
      UNION
      SELECT jsonb_array_elements_text(metadata -> 'members')
      FROM public.ref_fiscal_form WHERE metadata -> 'members' ? needed.code) AS found
  )
  SELECT array_agg(code) FROM needed
$$;

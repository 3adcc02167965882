-- What was paid with the versions of a return that a correction replaces, less what was given back. Whoever
-- noted one by mistake has paid nothing with it: the books tell. A correction that was filed keeps what it
-- has counted.
CREATE FUNCTION paid_before(period_id text, form_code text) RETURNS numeric
LANGUAGE sql STABLE AS $$
  WITH filed AS (
    SELECT d.*, state IN ('ARCHIVED', 'NEEDS_REVISION') OR EXISTS (
      SELECT FROM public.fiscal_declaration correction WHERE correction.replaces_id = d.id) AS is_former
    FROM public.fiscal_declaration d
    WHERE d.period_id = $1 AND d.form_code = $2 AND submitted_at IS NOT NULL
  )
  SELECT coalesce(
    (SELECT (payload_json -> $2 -> 'deja_verse' ->> 'amount')::numeric FROM filed WHERE NOT is_former),
    public.paid_with(ARRAY(SELECT id FROM filed WHERE is_former), 'infinity'))
$$;

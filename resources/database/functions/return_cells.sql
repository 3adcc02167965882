-- What a return says: as it was prepared or filed; while it is missing or has to be corrected, as the
-- books stand.
CREATE FUNCTION return_cells(period_id text, form_code text) RETURNS jsonb
LANGUAGE sql STABLE AS $$
  SELECT coalesce(
    (SELECT CASE WHEN state <> 'NEEDS_REVISION' THEN payload_json -> $2 END
     FROM public.fiscal_declaration d
     WHERE d.period_id = $1 AND payload_json ? $2 AND state <> 'ARCHIVED'
       -- Of two instalments of VAT, the one that is filed says nothing of the one to come.
       AND NOT (d.form_code = '3514' AND submitted_at IS NOT NULL AND EXISTS (
         SELECT FROM public.fiscal_obligation o
         WHERE o.period_id = $1 AND o.form_code = '3514' AND o.status IN ('PENDING', 'LATE')))
     ORDER BY created_at DESC, id DESC LIMIT 1),
    (SELECT jsonb_object_agg(cell_ref, jsonb_build_object('amount', amount, 'text_value', text_value))
     FROM public.form_cell_values($1, $2)))
$$;

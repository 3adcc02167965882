CREATE VIEW v_document_list AS
SELECT d.id, d.doc_date, d.due_date, d.nature, d.stage,
  CASE
    -- Its sale is in a till, and its customer owes it.
    WHEN counted.open_balance > 0 THEN 'unpaid'
    WHEN counts_elsewhere(d) THEN 'counted'
    WHEN NOT counts(d) THEN d.stage
    -- Its entry stands, whatever came into question since.
    WHEN d.stage = 'done' AND d.blocking_reasons IS NOT NULL THEN 'accounting'
    WHEN open.sections && '{annotation,tiers}' THEN 'extraction'
    WHEN open.sections && '{commitment,qualification,immobilisation}' THEN 'qualification'
    WHEN 'reconciliation' = ANY (open.sections) THEN 'reconciliation'
    WHEN 'accounting' = ANY (open.sections) THEN 'accounting'
    ELSE d.stage
  END AS effective_stage,
  d.metadata ->> 'invoice_number' AS invoice_number,
  d.amount, d.third_party_id, tp.name AS third_party_name,
  category.label AS accounting_category_label,
  d.blocking_reasons, open.labels AS blocking_reasons_label,
  sf.storage_url, sf.filename, d.created_at
FROM document d
LEFT JOIN source_file sf ON sf.id = d.source_file_id
LEFT JOIN third_party tp ON tp.id = d.third_party_id
LEFT JOIN v_counted_invoice counted ON counted.id = d.id
LEFT JOIN ref_fiscal_category category ON category.category_type = 'accounting_category'
  AND category.code = d.metadata ->> 'accounting_category'
LEFT JOIN LATERAL (
  SELECT array_agg(reason ->> 'section') AS sections,
    string_agg(reason ->> 'description', ' ' ORDER BY place) AS labels
  FROM jsonb_array_elements(d.blocking_reasons) WITH ORDINALITY AS reasons (reason, place)
) open ON d.blocking_reasons IS NOT NULL;

-- A movement has a row for each piece or category that it was for. Those that were taken off their
-- statement count no more, nor do those of a statement that was put aside or taken back.
CREATE VIEW v_transaction_list AS
SELECT t.id, t.value_date, t.label, t.reference, t.amount,
  t.bank_account_id, ba.label AS bank_label,
  CASE WHEN g.id IS NOT NULL THEN 'reconciled'
    WHEN is_taken_over THEN 'taken_over' ELSE 'unreconciled' END AS reconciliation_status,
  CASE WHEN t.header_id IS NOT NULL THEN 'posted'
    WHEN is_taken_over THEN 'taken_over' ELSE 'unposted' END AS accounting_status,
  g.id AS group_id, i.role AS recon_role, i.doc_id,
  d.nature AS doc_nature, d.doc_date, d.amount AS doc_amount,
  -- Whose invoice a till counts too.
  CASE WHEN g.metadata ? 'on_account' AND is_of_till(tp.name) THEN (
    SELECT string_agg(DISTINCT customer.name, ', ') FROM document invoice
    JOIN third_party customer ON customer.id = invoice.third_party_id
    WHERE invoice.id IN (SELECT jsonb_object_keys(g.metadata -> 'on_account'))) ELSE tp.name END AS third_party_name,
  sf.storage_url AS doc_storage_url
FROM bank_transaction t
JOIN document statement ON statement.id = t.document_id
  AND counts(statement)
CROSS JOIN LATERAL (SELECT t.header_id IS NULL
  AND t.value_date < (SELECT movements_begin()) AS is_taken_over) former
LEFT JOIN bank_account ba ON ba.id = t.bank_account_id
LEFT JOIN reconciliation_group g ON g.txn_id = t.id
LEFT JOIN reconciliation_item i ON i.group_id = g.id
LEFT JOIN document d ON d.id = i.doc_id
LEFT JOIN third_party tp ON tp.id = d.third_party_id
LEFT JOIN source_file sf ON sf.id = d.source_file_id;

CREATE VIEW v_ecritures AS
SELECT l.id AS line_id, l.header_id, h.journal_code, h.entry_date, h.decision, h.source_doc_id,
  l.account_code, a.label AS account_label, l.label, l.debit, l.credit, l.third_party_id
FROM journal_entry_line l
JOIN journal_entry_header h ON h.id = l.header_id
JOIN ref_account a ON a.code = l.account_code;

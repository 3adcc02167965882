-- What clients and suppliers owed where another program's entries end. These have no pieces here: their
-- file stands for them. Debits count up; "open" is what was neither paid nor cleared since.
CREATE VIEW v_former_debt AS
SELECT file.id AS document_id, file.nature, day, account_code, third_party_id, owed,
  CASE WHEN cleared THEN 0 ELSE owed - coalesce((
    SELECT sum(item.amount * sign(txn.amount))
    FROM reconciliation_item item JOIN document piece ON piece.id = item.doc_id
    JOIN reconciliation_group settlement ON settlement.id = item.group_id
    JOIN bank_transaction txn ON txn.id = txn_id
    WHERE piece.nature LIKE 'FEC_%' AND item.metadata ->> 'third_party_id' = debt.third_party_id
      AND sign(txn.amount) = sign(owed)), 0) END AS open
FROM (
  SELECT id, nature FROM document
  WHERE nature IN ('FEC_IMPORT_MANIFEST', 'FEC_IMPORT_UPDATE')
    AND stage NOT IN ('rejected', 'reversed', 'cancelled')
  ORDER BY created_at, id LIMIT 1
) AS file
CROSS JOIN LATERAL (
  SELECT account_code, third_party_id, max(entry_date) AS day, sum(debit - credit) AS owed,
    coalesce(sum(debit - credit) FILTER (WHERE NOT EXISTS (
      SELECT FROM lettering_item i JOIN lettering_group g ON g.id = i.group_id AND g.is_balanced
      WHERE i.entry_line_id = l.id)), 0) = 0 AS cleared
  FROM journal_entry_header h JOIN journal_entry_line l ON l.header_id = h.id
  WHERE file.id IS NOT NULL AND source_doc_id IS NULL AND source_txn_id IS NULL
    AND decision = 'APPROVED' AND third_party_id IS NOT NULL AND account_code ~ '^4[01]'
    AND h.id NOT IN (SELECT repeated_balances())
  GROUP BY account_code, third_party_id
  HAVING sum(debit - credit) <> 0
) AS debt;

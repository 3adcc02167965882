-- What clients and suppliers owed where another program's entries end. These have no pieces here: their
-- file stands for them. Debits count up; "open" is what was neither paid nor cleared since. What they awaited
-- (408, 418) is owed once its bill is there: no payment settles it, but those that were told so before.
CREATE VIEW v_former_debt AS
WITH payment AS (
  -- Where nobody said which debt it was, the payment's entry does.
  SELECT item.amount * sign(txn.amount) AS moved,
    coalesce(item.metadata ->> 'third_party_id', entry.party) AS party,
    coalesce(item.metadata ->> 'account', entry.account) AS account
  FROM reconciliation_item item JOIN document piece ON piece.id = item.doc_id
  JOIN reconciliation_group settlement ON settlement.id = item.group_id
  JOIN bank_transaction txn ON txn.id = txn_id
  LEFT JOIN LATERAL (
    SELECT line.third_party_id AS party, line.account_code AS account
    FROM journal_entry_header payment JOIN journal_entry_line line ON header_id = payment.id
    WHERE source_txn_id = txn.id AND line.account_code ~ '^4[01]' AND debit + credit = item.amount
      AND line.third_party_id = coalesce(item.metadata ->> 'third_party_id', line.third_party_id)
    LIMIT 1) AS entry ON true
  WHERE piece.nature LIKE 'FEC_%'
  UNION ALL
  -- What was moved beyond all that was told has a line of its own, with the first piece, until something clears it.
  SELECT line.credit - line.debit, line.third_party_id, line.account_code
  FROM reconciliation_item item JOIN document piece ON piece.id = item.doc_id
  JOIN reconciliation_group settlement ON settlement.id = item.group_id
  JOIN standing_entries() entry ON entry.source_txn_id = settlement.txn_id
  JOIN journal_entry_line line ON line.header_id = entry.id AND line.account_code ~ '^4[01]'
  WHERE piece.nature LIKE 'FEC_%' AND NOT EXISTS (
    SELECT FROM reconciliation_item other WHERE other.group_id = item.group_id AND other.doc_id IS NOT NULL
      AND (other.amount = line.debit + line.credit OR other.item_no < item.item_no))
    AND NOT EXISTS (SELECT FROM lettering_item i JOIN lettering_group g ON g.id = i.group_id AND g.is_balanced
      WHERE i.entry_line_id = line.id)
  UNION ALL
  -- An entry may give them up.
  SELECT l.credit - l.debit, l.third_party_id, l.account_code
  FROM journal_entry_line l
  JOIN document piece ON piece.id = l.settled_doc_id AND piece.nature LIKE 'FEC_%'
  JOIN standing_entries() h ON h.id = l.header_id
)
SELECT file.id AS document_id, file.nature, day, account_code, third_party_id, owed,
  -- Of a cleared debt only what was paid too much is left.
  CASE WHEN cleared AND unpaid * owed > 0 THEN 0 ELSE unpaid END AS open
FROM (SELECT id, nature FROM document WHERE id = former_file()) AS file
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
) AS debt
CROSS JOIN LATERAL (
  SELECT owed - coalesce(sum(moved), 0) AS unpaid FROM payment WHERE party = third_party_id
    AND (account = account_code OR account IS NULL AND sign(moved) = sign(owed))) AS told
WHERE account_code !~ '^4[01]8' OR EXISTS (
  SELECT FROM payment WHERE party = third_party_id AND account = account_code);

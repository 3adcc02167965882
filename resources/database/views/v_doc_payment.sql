-- What each settlement brought of its piece, below zero where the money went back: a movement against
-- its piece gives back what was paid, unless that piece is only netted in what it pays besides.
CREATE VIEW v_doc_payment AS
SELECT item.id, item.doc_id, item.group_id, gives_back,
  CASE WHEN gives_back THEN -item.amount ELSE item.amount END AS amount,
  -- What nobody told of the movement is open with the first piece's party, and comes on top.
  CASE WHEN abs(txn.amount) <> item.amount AND NOT EXISTS (
      SELECT FROM reconciliation_item earlier WHERE earlier.group_id = item.group_id
        AND earlier.doc_id IS NOT NULL AND earlier.item_no < item.item_no)
    THEN sign(txn.amount) * payment_sign(piece) * untold_amount(item.group_id) ELSE 0 END AS untold
FROM reconciliation_item item
JOIN document piece ON piece.id = item.doc_id
JOIN reconciliation_group settlement ON settlement.id = item.group_id
LEFT JOIN bank_transaction txn ON txn.id = txn_id
CROSS JOIN LATERAL (
  SELECT item.role = 'REFUND' OR coalesce(txn.amount * payment_sign(piece) < 0, false) AND NOT EXISTS (
    SELECT FROM reconciliation_item other LEFT JOIN document besides ON besides.id = other.doc_id
    WHERE other.group_id = item.group_id AND (other.role = 'DIRECT'
      OR other.doc_id IS NOT NULL AND txn.amount * payment_sign(besides) >= 0)) AS gives_back
) AS direction;

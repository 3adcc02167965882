-- What each settlement paid of its piece: 120 for an invoice of 120, -30 where 30 of it were paid back. A
-- movement the other way than the piece's own gives back, unless the piece is only netted in it, as a credit
-- note of 20 in the 100 paid for that invoice. "untold" is what nobody said of the movement: 30 where 150
-- were paid. Its entry leaves them open on 401 or 411, with the third party of its first piece.
CREATE VIEW v_doc_payment AS
SELECT item.id, item.doc_id, item.group_id, gives_back,
  CASE WHEN gives_back THEN -item.amount ELSE item.amount END AS amount,
  CASE WHEN abs(txn.amount) <> item.amount AND NOT EXISTS (
      SELECT FROM reconciliation_item earlier WHERE earlier.group_id = item.group_id
        AND earlier.doc_id IS NOT NULL AND earlier.item_no < item.item_no)
    -- What a deposit has paid wholly was due to nobody, and was moved all the same.
    THEN CASE WHEN piece.amount = 0 THEN 1 ELSE sign(txn.amount) * payment_sign(piece) END * (
      SELECT abs(txn.amount) - coalesce(sum(part) FILTER (WHERE NOT is_against), 0)
        + coalesce(sum(part) FILTER (WHERE is_against), 0)
          * CASE WHEN bool_or(NOT is_against AND is_purpose) THEN 1 ELSE -1 END
      FROM (
        -- A fee is a cost, whichever way the money went.
        SELECT CASE one.role WHEN 'FEE' THEN -sign(txn.amount) * abs(one.amount) ELSE one.amount END
            AS part,
          one.role = 'DIRECT' OR one.doc_id IS NOT NULL AS is_purpose,
          coalesce(txn.amount * payment_sign(besides) < 0, false) AS is_against
        FROM reconciliation_item one LEFT JOIN document besides ON besides.id = one.doc_id
        WHERE one.group_id = item.group_id) AS parts)
    ELSE 0 END AS untold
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

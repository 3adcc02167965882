-- What is left to pay of a piece: of an invoice of 120 it is 20 once 100 were paid, and -30 once 150 were.
-- "open_balance_eur" has the other sign for credit notes and refunds. "party_balance_eur" also counts what
-- nobody told of a payment: where 80 of a movement of 100 are for the invoice, 40 are left to pay, yet the
-- other 20 stand on 401 or 411 too, and its third party owes 20. "paid_on" is the day of the last payment; what
-- never passed the bank, as the manager paid it himself, was paid on the piece's own day.
-- Payments are looked at one by one only where more moved than the piece got, or money may have gone back:
-- large books have few such pieces. Lateral, so that whoever asks for some pieces reads the payments of
-- these alone. A debt may also end without payment: an entry names the piece that it gives up, and a credit
-- note is lettered with it.
CREATE VIEW v_open_doc_balance AS
SELECT d.id, left_to_pay * way AS open_balance_eur, left_to_pay,
  (left_to_pay - beside) * way AS party_balance_eur, paid_on
FROM document d
CROSS JOIN LATERAL (
  SELECT CASE WHEN d.nature LIKE 'AVOIR_%' OR d.metadata ? 'is_refund' THEN -1 ELSE 1 END AS way
) AS direction
CROSS JOIN LATERAL (
  SELECT
    CASE
      WHEN due.amount > 0 AND EXISTS (
        -- One that was taken back is lettered with its reversal, which pays nothing.
        SELECT FROM standing_entries() h
        JOIN journal_entry_line l ON l.header_id = h.id AND l.account_code ~ '^4[01]($|[^89])'
        JOIN lettering_item i ON i.entry_line_id = l.id
        JOIN lettering_group g ON g.id = i.group_id AND g.is_balanced
        WHERE h.source_doc_id = d.id AND h.source_txn_id IS NULL
          -- Cash that went back is lettered with its payment, and the piece is open again.
          AND NOT EXISTS (SELECT FROM reconciliation_item JOIN reconciliation_group paid ON paid.id = group_id
            WHERE doc_id = d.id AND paid.metadata->>'entry_id' = h.id))
        AND has_cleared_payments(d.id, d.third_party_id) IS NOT FALSE THEN 0
      WHEN due.amount < 0 AND has_cleared_payments(d.id, d.third_party_id) THEN 0
      ELSE due.amount END AS left_to_pay,
    CASE WHEN paid < d.amount AND untold <> 0
      THEN CASE WHEN has_cleared_payments(d.id, d.third_party_id) THEN 0 ELSE untold END
      ELSE 0 END AS beside, paid_on
  FROM (
    SELECT sum(item.amount) AS amount, bool_or(
      role = 'REFUND' OR txn.amount <> item.amount * payment_sign(d)) AS is_mixed,
      coalesce(max(value_date),
        CASE WHEN count(*) > 0 THEN d.doc_date END) AS paid_on
    FROM reconciliation_item item
    JOIN reconciliation_group settlement ON settlement.id = group_id
    LEFT JOIN bank_transaction txn ON txn.id = txn_id
    WHERE doc_id = d.id
  ) AS settled
  CROSS JOIN LATERAL (
    SELECT sum(amount) AS told, sum(amount) FILTER (WHERE NOT gives_back) AS paid, sum(untold) AS untold
    FROM v_doc_payment WHERE doc_id = d.id AND is_mixed
  ) AS one_by_one
  CROSS JOIN LATERAL (
    -- Who says that a part was paid means no more than that.
    SELECT d.amount - coalesce(told + CASE WHEN paid < d.amount THEN 0 ELSE untold END, settled.amount, 0)
      + coalesce((SELECT debited FROM v_given_up WHERE doc_id = d.id) * payment_sign(d), 0) AS amount
  ) AS due
  WHERE d.stage <> 'reversed'
    AND (d.nature IN ('FACTURE_FOURNISSEUR', 'FACTURE_CLIENT', 'AVOIR_FOURNISSEUR', 'AVOIR_CLIENT',
        'ACOMPTE_FOURNISSEUR', 'ACOMPTE_CLIENT', 'FRAIS', 'BULLETIN_PAIE', 'AVIS_FISCAL')
      -- Sole traders owe their kilometres to themselves.
      OR d.nature = 'OD' AND d.metadata ->> 'type_od' = 'ik_bareme'
        AND NOT (SELECT is_sole_trader()))
  UNION ALL
  -- A piece that was taken back asks for nothing: what the bank moved for it has to come back. What was
  -- paid otherwise was taken back with it.
  SELECT -sum(payment.amount + untold), 0, NULL
  FROM v_doc_payment payment
  JOIN reconciliation_group settlement ON settlement.id = payment.group_id
  JOIN bank_transaction txn ON txn.id = txn_id
  WHERE payment.doc_id = d.id AND d.stage = 'reversed' AND payment_sign(d) <> 0
    AND has_cleared_payments(d.id, d.third_party_id) IS NOT TRUE AND NOT EXISTS (
      SELECT FROM journal_entry_header back
      WHERE back.reversal_of_header_id = txn.header_id AND back.decision = 'APPROVED')
  HAVING sum(payment.amount + untold) <> 0
) AS piece
WHERE (counts(d) OR d.stage = 'reversed');

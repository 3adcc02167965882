-- What is left to pay of a piece, below zero where too much was paid; "open_balance_eur" counts what goes
-- the other way below zero, as credit notes and refunds do. Payments are looked at one by one only where
-- more moved than the piece asks for, or money may have gone back: large books have few such pieces.
-- Lateral, so that whoever asks for some pieces reads the payments of these alone. A debt may also end
-- without payment, by a credit note or because it was given up: then its line is lettered.
CREATE VIEW v_open_doc_balance AS
SELECT id, left_to_pay * CASE WHEN nature LIKE 'AVOIR_%' OR metadata ? 'is_refund' THEN -1 ELSE 1 END
    AS open_balance_eur, left_to_pay
FROM (
  SELECT d.id, d.nature, d.metadata,
    CASE
      WHEN due.amount > 0 AND EXISTS (
        SELECT FROM journal_entry_header h
        JOIN journal_entry_line l ON l.header_id = h.id AND l.account_code ~ '^4[01]'
        JOIN lettering_item i ON i.entry_line_id = l.id
        JOIN lettering_group g ON g.id = i.group_id AND g.is_balanced
        -- One that was taken back is lettered with its reversal, which pays nothing.
        WHERE h.source_doc_id = d.id AND h.source_txn_id IS NULL AND NOT EXISTS (
          SELECT FROM journal_entry_header back
          WHERE back.reversal_of_header_id = h.id AND back.decision = 'APPROVED')) THEN 0
      WHEN due.amount < 0 AND is_credit_cleared(d) THEN 0
      ELSE due.amount END AS left_to_pay
  FROM document d
  LEFT JOIN LATERAL (
    SELECT sum(item.amount) AS amount, bool_or(role = 'REFUND') AS has_refund,
      bool_or(txn.amount > 0) AS has_inflow, bool_or(txn.amount < 0) AS has_outflow,
      bool_or(abs(txn.amount) <> item.amount) AS has_more
    FROM reconciliation_item item
    JOIN reconciliation_group settlement ON settlement.id = group_id
    LEFT JOIN bank_transaction txn ON txn.id = txn_id
    WHERE doc_id = d.id
  ) settled ON true
  CROSS JOIN LATERAL (
    SELECT d.amount - coalesce(CASE
        WHEN has_refund OR has_more
          OR CASE payment_sign(d) WHEN 1 THEN has_outflow WHEN -1 THEN has_inflow END
        THEN (SELECT sum(amount + untold) FROM v_doc_payment WHERE doc_id = d.id)
        ELSE settled.amount END, 0) AS amount
  ) due
  WHERE d.stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')
    AND (d.nature IN ('FACTURE_FOURNISSEUR', 'FACTURE_CLIENT', 'AVOIR_FOURNISSEUR', 'AVOIR_CLIENT',
        'ACOMPTE_FOURNISSEUR', 'ACOMPTE_CLIENT', 'FRAIS', 'BULLETIN_PAIE', 'AVIS_FISCAL')
      -- Sole traders owe their kilometres to themselves.
      OR d.nature = 'OD' AND d.metadata ->> 'type_od' = 'ik_bareme'
        AND NOT (SELECT is_sole_trader()))
  UNION ALL
  -- A piece that was taken back asks for nothing: what the bank moved for it has to come back. What was
  -- paid otherwise was taken back with it.
  SELECT d.id, d.nature, d.metadata, -sum(payment.amount + untold)
  FROM document d
  JOIN v_doc_payment payment ON payment.doc_id = d.id
  JOIN reconciliation_group settlement ON settlement.id = payment.group_id
  JOIN bank_transaction txn ON txn.id = txn_id
  WHERE d.stage = 'reversed' AND payment_sign(d) <> 0
    AND NOT is_credit_cleared(d) AND NOT EXISTS (
      SELECT FROM journal_entry_header back
      WHERE back.reversal_of_header_id = txn.header_id AND back.decision = 'APPROVED')
  GROUP BY d.id
  HAVING sum(payment.amount + untold) <> 0
) AS piece;

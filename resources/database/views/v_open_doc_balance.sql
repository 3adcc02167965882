-- What is left to pay of a piece; below zero for credit notes and refunds. Payments are looked at one
-- by one only where money may have gone back: large books have few such pieces. Lateral, so that whoever
-- asks for some pieces reads the payments of these alone. A debt may also end without payment, by a
-- credit note or because it was given up: then its line is lettered.
CREATE VIEW v_open_doc_balance AS
SELECT d.id,
  CASE WHEN due.amount * d.amount > 0 THEN
    CASE WHEN EXISTS (
      SELECT FROM journal_entry_header h
      JOIN journal_entry_line l ON l.header_id = h.id AND l.account_code ~ '^4[01]'
      JOIN lettering_item i ON i.entry_line_id = l.id
      JOIN lettering_group g ON g.id = i.group_id AND g.is_balanced
      WHERE h.source_doc_id = d.id AND h.source_txn_id IS NULL) THEN 0
    ELSE due.amount END
  ELSE due.amount END
    * CASE WHEN d.nature LIKE 'AVOIR_%' OR d.metadata ? 'is_refund' THEN -1 ELSE 1 END
    AS open_balance_eur
FROM document d
LEFT JOIN LATERAL (
  SELECT sum(item.amount) AS amount, bool_or(role = 'REFUND') AS has_refund,
    bool_or(txn.amount > 0) AS has_inflow, bool_or(txn.amount < 0) AS has_outflow
  FROM reconciliation_item item
  JOIN reconciliation_group settlement ON settlement.id = group_id
  LEFT JOIN bank_transaction txn ON txn.id = txn_id
  WHERE doc_id = d.id
) settled ON true
CROSS JOIN LATERAL (
  SELECT d.amount - coalesce(CASE
      WHEN has_refund OR CASE payment_sign(d) WHEN 1 THEN has_outflow WHEN -1 THEN has_inflow END
      THEN (SELECT sum(amount) FROM v_doc_payment WHERE doc_id = d.id)
      ELSE settled.amount END, 0) AS amount
) due
WHERE d.stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')
  AND (d.nature IN ('FACTURE_FOURNISSEUR', 'FACTURE_CLIENT', 'AVOIR_FOURNISSEUR', 'AVOIR_CLIENT',
      'ACOMPTE_FOURNISSEUR', 'ACOMPTE_CLIENT', 'FRAIS', 'BULLETIN_PAIE', 'AVIS_FISCAL')
    -- Sole traders owe their kilometres to themselves.
    OR d.nature = 'OD' AND d.metadata ->> 'type_od' = 'ik_bareme'
      AND NOT (SELECT is_sole_trader()));

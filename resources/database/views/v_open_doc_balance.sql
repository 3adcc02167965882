-- What is left to pay of a piece; below zero for credit notes and refunds.
CREATE VIEW v_open_doc_balance AS
SELECT d.id,
  (d.amount - coalesce(settled.amount, 0))
    * CASE WHEN d.nature LIKE 'AVOIR_%' OR d.metadata ? 'is_refund' THEN -1 ELSE 1 END AS open_balance_eur
FROM document d
LEFT JOIN (
  SELECT doc_id, sum(amount) AS amount FROM v_doc_payment GROUP BY doc_id
) settled ON settled.doc_id = d.id
WHERE d.stage NOT IN ('draft', 'rejected', 'reversed', 'cancelled')
  AND (d.nature IN ('FACTURE_FOURNISSEUR', 'FACTURE_CLIENT', 'AVOIR_FOURNISSEUR', 'AVOIR_CLIENT',
      'ACOMPTE_FOURNISSEUR', 'ACOMPTE_CLIENT', 'FRAIS', 'BULLETIN_PAIE', 'AVIS_FISCAL')
    OR d.nature = 'OD' AND d.metadata ->> 'type_od' = 'ik_bareme');

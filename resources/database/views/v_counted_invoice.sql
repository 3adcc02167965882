-- Customers' invoices whose sales a till, a card service or a shop on the net counts too, and credit notes on them, these
-- below zero. They were put aside, yet a customer owes them until he paid: his money pays the papers of the till, and its
-- reconciliation names them. "unpaid" is all that no payment is known for, "open_balance" what is owed of it: nothing where
-- he paid at the desk, and unknown where the invoice tells neither that nor a term.
CREATE VIEW v_counted_invoice AS
SELECT piece.id, piece.third_party_id, party.name AS third_party_name, piece.nature, piece.doc_date, piece.due_date,
  way * piece.amount AS amount, rest AS unpaid,
  CASE WHEN paid.amount <> 0 OR told.paid_there = 'false' THEN rest WHEN told.paid_there = 'true' THEN 0 END
    AS open_balance,
  told.paid_there::boolean AS is_paid_there, paid.paid_on,
  paper.id AS paper_id, paper.third_party_id AS source_id, paper.sales_source_id, piece.source_file_id
FROM document piece
JOIN third_party party ON party.id = piece.third_party_id AND NOT is_of_till(party.name)
CROSS JOIN LATERAL (
  SELECT CASE piece.nature WHEN 'AVOIR_CLIENT' THEN -1 ELSE 1 END AS way,
    piece.metadata #>> '{answers,invoices_counted,paidThere}' AS paid_there) AS told
-- The first one is of its own days.
JOIN document paper ON paper.id = piece.metadata #>> '{answers,invoices_counted,about,0}'
LEFT JOIN (
  SELECT invoice, sum(part::numeric) AS amount, max(coalesce(value_date, (recon.metadata ->> 'paid_on')::date)) AS paid_on
  FROM reconciliation_group recon LEFT JOIN bank_transaction txn ON txn.id = txn_id
  CROSS JOIN jsonb_each_text(recon.metadata -> 'on_account') AS each (invoice, part)
  WHERE recon.metadata ? 'on_account' GROUP BY invoice
) AS paid ON paid.invoice = piece.id
-- Cash that the till's closing tells too pays none of its papers.
CROSS JOIN LATERAL (
  SELECT coalesce(sum(amount), 0) AS amount FROM reconciliation_item WHERE doc_id = piece.id) AS at_desk
CROSS JOIN LATERAL (SELECT way * (piece.amount - at_desk.amount) - coalesce(paid.amount, 0) AS rest) AS left_over
WHERE piece.stage = 'rejected' AND piece.nature IN ('FACTURE_CLIENT', 'AVOIR_CLIENT')
  AND piece.metadata #>> '{answers,invoices_counted,answer}' = 'reject';

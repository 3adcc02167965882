-- Invoices and credit notes, these below zero, and what third parties owed when the books began. What is left
-- of each is worked out once: without OFFSET 0 it would be again for every column and condition that uses it.
-- Who asks what is owed in all reads v_owed. An invoice whose sale a till counts is its customer's, and comes off the
-- till's own papers.
CREATE VIEW v_open_invoices AS
WITH position AS (
  SELECT d.id,
    CASE WHEN d.nature LIKE '%_CLIENT' THEN 'CLIENT' ELSE 'FOURNISSEUR' END AS direction,
    d.third_party_id AS party_id, tp.name AS third_party_name, d.nature, d.doc_date,
    -- Who paid at the till owes nothing on a day: what is left is on its way to the bank.
    CASE WHEN NOT is_of_till(tp.name) THEN coalesce(d.due_date, d.doc_date + 30) END AS due_date,
    -- One that was taken back asks for nothing, but what was paid of it is open.
    CASE WHEN d.stage = 'reversed' THEN 0
      WHEN d.nature LIKE 'AVOIR_%' OR d.metadata ? 'is_refund' THEN -d.amount ELSE d.amount END AS amount,
    once.open_balance - coalesce(on_account.amount, 0) AS open_balance, sf.storage_url,
    CASE
      WHEN (sf.storage_url LIKE 'internal://fec/%' OR sf.metadata ->> 'fec_import' = 'true')
        AND left(replace(tp.registration_number, ' ', ''), 9) = (SELECT siren FROM company)
        THEN 'FEC_INTERNE'
      WHEN sf.storage_url LIKE 'internal://fec/%' THEN 'FEC_SANS_PIECE'
      WHEN EXISTS (
        SELECT FROM jsonb_array_elements(d.blocking_reasons) AS reason
        WHERE reason ->> 'section' IN ('annotation', 'tiers', 'qualification')
      ) THEN 'PIECE_A_DECIDER'
      ELSE 'PIECE'
    END AS source_origin
  FROM v_open_doc_balance balance
  JOIN document d ON d.id = balance.id
  CROSS JOIN LATERAL (SELECT balance.open_balance_eur AS open_balance OFFSET 0) AS once
  LEFT JOIN v_open_for_customers on_account ON on_account.id = d.id
  LEFT JOIN source_file sf ON sf.id = d.source_file_id
  LEFT JOIN third_party tp ON tp.id = d.third_party_id
  WHERE d.nature IN ('FACTURE_CLIENT', 'FACTURE_FOURNISSEUR', 'ACOMPTE_CLIENT',
    'ACOMPTE_FOURNISSEUR', 'AVOIR_CLIENT', 'AVOIR_FOURNISSEUR')
  UNION ALL
  SELECT id, direction, third_party_id, third_party_name, nature, doc_date, coalesce(due_date, doc_date + 30),
    amount, open_balance, storage_url, 'A_NOUVEAU'
  FROM v_former_invoices
  UNION ALL
  SELECT invoice.id, 'CLIENT', third_party_id, third_party_name, nature, doc_date, coalesce(due_date, doc_date + 30),
    amount, open_balance, storage_url, 'PIECE'
  FROM v_counted_invoice invoice LEFT JOIN source_file ON source_file.id = source_file_id
  WHERE open_balance IS NOT NULL
),
due AS (
  SELECT id, direction, party_id, third_party_name, nature, doc_date, due_date,
    amount, amount - open_balance AS total_paid, open_balance,
    CASE
      -- A credit is open too, below zero.
      WHEN open_balance * coalesce(nullif(sign(amount), 0), 1) <= 0.01 THEN 'paid'
      -- A credit note follows, unless the bank had refused the payment: who reads "unpaid" pays once more.
      WHEN direction = 'FOURNISSEUR' AND EXISTS (
        SELECT FROM v_doc_payment WHERE doc_id = position.id AND gives_back) THEN 'returned'
      WHEN amount <> open_balance THEN 'partial'
      ELSE 'unpaid'
    END AS payment_status,
    storage_url, source_origin
  FROM position
),
late AS (
  SELECT *, CASE WHEN payment_status = 'paid' OR due_date IS NULL OR open_balance < 0 THEN 0
    ELSE greatest(current_date - due_date, 0) END AS days_overdue
  FROM due
)
SELECT id, direction, third_party_name, nature, doc_date, due_date, amount, total_paid,
  open_balance, payment_status, days_overdue,
  CASE
    WHEN days_overdue = 0 THEN 'not_due'
    WHEN days_overdue <= 30 THEN '1-30j'
    WHEN days_overdue <= 60 THEN '31-60j'
    WHEN days_overdue <= 90 THEN '61-90j'
    ELSE '90j+'
  END AS due_bucket,
  CASE
    WHEN days_overdue = 0 THEN 'none'
    WHEN days_overdue <= 7 THEN 'watch'
    WHEN days_overdue <= 30 THEN 'low'
    WHEN days_overdue <= 60 THEN 'medium'
    ELSE 'high'
  END AS relance_priority,
  source_origin, storage_url, party_id
FROM late;

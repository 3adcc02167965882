-- Lateral: a page of third parties sums up its own alone, and counting them sums up nobody. Invoices whose sales a till
-- counts are their customer's, and come off what the till sold and has to get.
CREATE VIEW v_tiers_summary AS
SELECT tp.id, tp.name, tp.role, tp.registration_number, tp.vat_number, tp.country_code,
  tp.address, tp.email, tp.phone,
  CASE
    WHEN (pieces.sales > 0 OR billed.doc_count > 0) AND pieces.purchases > 0 THEN 'BOTH'
    WHEN pieces.sales > 0 OR billed.doc_count > 0 THEN 'CLIENT'
    WHEN pieces.purchases > 0 THEN 'SUPPLIER'
    WHEN pieces.payslips > 0 THEN 'EMPLOYEE'
  END AS observed_role,
  (coalesce(pieces.doc_count, 0) + coalesce(billed.doc_count, 0))::integer AS doc_count,
  coalesce(pieces.ca_client, 0) + coalesce(billed.amount, 0) - coalesce(of_till.sold, 0) AS ca_client,
  coalesce(pieces.achats_fournisseur, 0) AS achats_fournisseur,
  owed.sales + owed.purchases AS open_balance,
  -- What was paid too much has to come back the other way.
  greatest(owed.sales, 0) + greatest(-owed.purchases, 0) AS to_receive,
  greatest(owed.purchases, 0) + greatest(-owed.sales, 0) AS to_pay,
  greatest(pieces.last_document_date, billed.last_date) AS last_document_date,
  coalesce(pieces.avg_payment_delay_days, billed.delay) AS avg_payment_delay_days,
  CASE
    WHEN pieces.is_late OR billed.is_late THEN 'at_risk'
    WHEN greatest(pieces.last_document_date, billed.last_date) >= current_date - interval '12 months'
      OR owed.sales + owed.purchases <> 0 THEN 'active'
    ELSE 'inactive'
  END AS activity_status
FROM third_party tp
LEFT JOIN LATERAL (
  SELECT count(*) FILTER (WHERE d.stage <> 'reversed') AS doc_count,
    count(*) FILTER (WHERE d.nature LIKE '%_CLIENT') AS sales,
    count(*) FILTER (WHERE d.nature LIKE '%_FOURNISSEUR' OR d.nature = 'FRAIS') AS purchases,
    count(*) FILTER (WHERE d.nature = 'BULLETIN_PAIE') AS payslips,
    -- A final invoice tells what its deposit has left to pay.
    sum(CASE WHEN d.nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT') THEN own.amount
      WHEN d.nature = 'AVOIR_CLIENT' THEN -own.amount END) AS ca_client,
    sum(CASE WHEN d.nature IN ('FACTURE_FOURNISSEUR', 'ACOMPTE_FOURNISSEUR') THEN own.amount
      WHEN d.nature = 'AVOIR_FOURNISSEUR' THEN -own.amount END) AS achats_fournisseur,
    sum(balance.party_balance_eur) FILTER (WHERE d.nature LIKE '%_CLIENT') AS open_sales,
    sum(balance.party_balance_eur) FILTER (WHERE d.nature NOT LIKE '%_CLIENT') AS open_purchases,
    max(d.doc_date) FILTER (WHERE d.stage <> 'reversed') AS last_document_date,
    avg(balance.paid_on - d.doc_date) FILTER (WHERE abs(balance.open_balance_eur) <= 0.01)::numeric(8,1)
      AS avg_payment_delay_days,
    bool_or(d.nature ~ '^(FACTURE|ACOMPTE)_' AND balance.open_balance_eur > 0.01 AND NOT is_of_till(tp.name)
      AND coalesce(d.due_date, d.doc_date + 30) < current_date - 60) AS is_late
  FROM document d
  LEFT JOIN v_open_doc_balance balance ON balance.id = d.id
  CROSS JOIN LATERAL (
    SELECT CASE WHEN d.stage = 'reversed' THEN NULL WHEN d.metadata ? 'is_refund' THEN -d.amount
      ELSE d.amount END AS amount) AS own
  WHERE d.third_party_id = tp.id
    AND (counts(d) OR d.stage = 'reversed')
    -- Of a piece that was taken back only counts what was paid and has to come back.
    AND (d.stage <> 'reversed' OR balance.id IS NOT NULL)
) pieces ON true
LEFT JOIN (
  SELECT third_party_id, sum(open_balance) FILTER (WHERE direction = 'CLIENT') AS sales,
    sum(open_balance) FILTER (WHERE direction = 'FOURNISSEUR') AS purchases
  FROM v_former_invoices GROUP BY third_party_id
) former ON former.third_party_id = tp.id
LEFT JOIN (
  SELECT third_party_id, count(*) AS doc_count, sum(amount) AS amount, sum(open_balance) AS open_balance,
    max(doc_date) AS last_date, avg(paid_on - doc_date) FILTER (WHERE unpaid = 0)::numeric(8,1) AS delay,
    bool_or(open_balance > 0.01 AND coalesce(due_date, doc_date + 30) < current_date - 60) AS is_late
  FROM v_counted_invoice GROUP BY third_party_id
) billed ON billed.third_party_id = tp.id
LEFT JOIN (
  SELECT source_id, sum(sold) AS sold, sum(owed) AS owed FROM (
    SELECT source_id, amount AS sold, 0 AS owed FROM v_counted_invoice
    UNION ALL SELECT source_id, 0, amount FROM v_open_for_customers) AS part
  GROUP BY source_id
) of_till ON of_till.source_id = tp.id
CROSS JOIN LATERAL (
  SELECT coalesce(pieces.open_sales, 0) + coalesce(former.sales, 0) + coalesce(billed.open_balance, 0)
      - coalesce(of_till.owed, 0) AS sales,
    coalesce(pieces.open_purchases, 0) + coalesce(former.purchases, 0) AS purchases
) owed;

/** Months with a return on VAT to come: it lacks what the till took, and nobody told. */
const declaredNext = `
  SELECT id, start_date, end_date FROM period
  WHERE type = 'TVA' AND stage = 'open' AND end_date < current_date AND EXISTS (
    SELECT FROM fiscal_obligation
    WHERE period_id = period.id AND status IN ('PENDING', 'LATE'))`;

/**
 * A till that held less than nothing on a month's last day, and what was sold at the till that nobody told to be
 * paid: the VAT on services waits for that.
 */
export const unexplainedCash = `
  SELECT month.id, NULL AS document_id, end_date AS day, held AS amount, waiting
  FROM (${declaredNext}) month CROSS JOIN LATERAL (
    SELECT sum(debit - credit) AS held, sum(debit - credit) FILTER (WHERE decision = 'PENDING') AS waiting
    FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
    WHERE account_code LIKE '53%' AND entry_date <= end_date AND decision <> 'REJECTED'
      AND header.id NOT IN (SELECT repeated_balances())) till
  WHERE held < 0
  UNION ALL
  SELECT sale.id, sale.id, doc_date, left_to_pay, NULL
  FROM (
    -- First of all: tills have thousands of papers, and these months a few.
    SELECT document.id AS sold FROM (${declaredNext}) month
    JOIN document ON doc_date BETWEEN start_date AND end_date AND nature = 'FACTURE_CLIENT'
    JOIN third_party party ON party.id = third_party_id AND is_of_till(party.name) OFFSET 0) AS lately
  JOIN document sale ON sale.id = sold AND is_ready(sale)
  JOIN source_file file ON file.id = source_file_id
    AND extract_json->>'settlement_channel' IS DISTINCT FROM 'bank'
  CROSS JOIN LATERAL (SELECT left_to_pay FROM v_open_doc_balance WHERE id = sold OFFSET 0) AS balance
  CROSS JOIN LATERAL (
    SELECT coalesce(sum(told::numeric), 0) AS beside FROM jsonb_each_text(closing_means(sale) - 'payouts') AS by(means, told)
    WHERE sale.id = sold OFFSET 0) AS told
  -- Cards and vouchers reach the bank by themselves, and so does what a platform took that bills its part on the same page.
  WHERE left_to_pay > 0 AND sale.amount > beside
    AND NOT EXISTS (
      SELECT FROM source_file page JOIN document bill ON bill.source_file_id = page.id AND bills_fees(bill)
      WHERE page.parent_id = file.parent_id)
    AND NOT EXISTS (
      SELECT FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
      WHERE doc_id = sale.id AND source_kind = 'CASH')
    AND EXISTS (
      SELECT FROM journal_entry_header own JOIN journal_entry_line ON header_id = own.id
      WHERE source_doc_id = sale.id AND account_code LIKE '4458%' AND credit > 0)`;

import type { Reader } from "../core/database";
import type { MissingWork } from "./missing-work";

/**
 * What the books lack, a row each: `kind`, `id`, `document_id`, `first_day`, `last_day`,
 * `concerns_vat`. A statement that is understood is looked at movement by movement.
 */
export const missingWork = `
  SELECT 'piece' AS kind, document.id, document.id AS document_id,
    coalesce(span.first_day, doc_date) AS first_day, coalesce(span.last_day, doc_date) AS last_day,
    nature NOT IN ('BULLETIN_PAIE', 'AVIS_FISCAL', 'OPENING_BALANCES') AS concerns_vat
  FROM document LEFT JOIN LATERAL (
    SELECT min(operation_date) AS first_day, max(operation_date) AS last_day
    FROM bank_transaction txn
    WHERE nature = 'RELEVE_BANCAIRE' AND txn.document_id = document.id) span ON true
  WHERE stage IN ('draft', 'pending', 'extracted', 'validated')
    AND nature NOT IN ('ENGAGEMENT', 'FEC_IMPORT_MANIFEST', 'FEC_IMPORT_UPDATE')
  UNION ALL
  SELECT 'piece', id, id, doc_date, doc_date, true
  FROM document
  WHERE blocking_reasons IS NOT NULL AND nature <> 'RELEVE_BANCAIRE'
    AND stage NOT IN ('draft', 'pending', 'extracted', 'validated')
    AND blocking_reasons @? '$[*].code ? (@ == "payment_method_undetermined"
      || @ == "posting_error" || @ == "accounting_blocked" || @ == "accounting_validation_rejected")'
  UNION ALL
  SELECT 'movement', txn.id, txn.document_id, coalesce(operation_date, value_date),
    coalesce(operation_date, value_date), true
  FROM (
    SELECT * FROM bank_transaction WHERE header_id IS NULL
    UNION ALL
    SELECT reversed.* FROM journal_entry_header reversal
    JOIN bank_transaction reversed ON reversed.header_id = reversal_of_header_id
    WHERE reversal_of_header_id IS NOT NULL AND decision = 'APPROVED') txn
  JOIN document statement ON statement.id = txn.document_id
  WHERE statement.stage IN ('qualified', 'reconciled', 'posted', 'done')
  UNION ALL
  SELECT 'entry', header.id, source_doc_id, entry_date, entry_date,
    -- An invoice belongs to its return even while its VAT waits for the payment.
    journal_code IN ('AC', 'VE') OR EXISTS (
      SELECT 1 FROM journal_entry_line WHERE header_id = header.id AND account_code LIKE '445%')
  FROM journal_entry_header header WHERE decision = 'PENDING'`;

/** Everything that the books lack, the oldest first. */
export function loadMissingWork(tx: Reader): Promise<MissingWork[]> {
  return tx.all(
    `SELECT kind, missing.id, missing.document_id, first_day, last_day, concerns_vat,
       CASE kind
         WHEN 'movement' THEN
           CASE WHEN txn.amount < 0 THEN 'unreconciled_outflow' ELSE 'unreconciled_inflow' END
         WHEN 'entry' THEN 'accounting_validation_pending'
         ELSE coalesce(question->>'code', 'extraction_failed') END AS code,
       CASE kind
         WHEN 'movement' THEN txn.label
         WHEN 'entry' THEN header.label
         ELSE coalesce(
           nullif(concat_ws(' ', party.name, document.metadata->>'invoice_number'), ''),
           document.label, filename, 'Sans nom') END AS name,
       CASE kind WHEN 'movement' THEN txn.amount WHEN 'entry' THEN total_debit
         ELSE document.amount END AS amount,
       CASE kind
         WHEN 'piece' THEN question->>'description'
         WHEN 'movement' THEN CASE WHEN recon.id IS NOT NULL THEN
           'est rapproché, mais pas encore comptabilisé.' END END AS question
     FROM (${missingWork}) missing
     LEFT JOIN document ON document.id = missing.document_id
     LEFT JOIN source_file file ON file.id = source_file_id
     LEFT JOIN third_party party ON party.id = third_party_id
     LEFT JOIN LATERAL (
       SELECT question FROM jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' <> 'accounting_validation_pending' LIMIT 1) asked ON true
     LEFT JOIN bank_transaction txn ON kind = 'movement' AND txn.id = missing.id
     LEFT JOIN reconciliation_group recon ON recon.txn_id = txn.id
     LEFT JOIN journal_entry_header header ON kind = 'entry' AND header.id = missing.id
     ORDER BY first_day NULLS LAST, kind DESC, missing.id`,
  );
}

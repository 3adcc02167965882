import type { Reader } from "../core/database";
import type { Day } from "../records/days";

/** VAT of a month whose return counted it with an invoice and with a till, and that comes back now. */
export interface DeclaredTwice {
  readonly month: Day;
  readonly vat: number;
}

/** Invoices that went since their till or card service counts them, and payments that had borne the VAT of one. */
export const declaredTwice = (tx: Reader, periodId: string) =>
  tx.all<DeclaredTwice>(
    `SELECT date_trunc('month', told_on)::date AS month, sum(debit - credit) AS vat
     FROM period JOIN journal_entry_header back
       ON back.entry_date BETWEEN start_date AND end_date AND back.decision = 'APPROVED'
     JOIN journal_entry_line line ON line.header_id = back.id AND account_code LIKE '44571%'
     CROSS JOIN LATERAL (
       SELECT booked.entry_date AS told_on FROM journal_entry_header booked
       JOIN document invoice ON invoice.id = booked.source_doc_id
       WHERE booked.id = back.reversal_of_header_id
         AND 'reject' IN (invoice.metadata #>> '{answers,invoices_counted,answer}',
           invoice.metadata #>> '{answers,sold_at_till,answer}')
       UNION ALL
       SELECT value_date FROM bank_transaction txn
       JOIN document correction ON correction.id = back.source_doc_id AND correction.metadata->>'type_od' = 'reclassement'
       WHERE txn.id = back.source_txn_id AND EXISTS (
         SELECT FROM reconciliation_group recon JOIN reconciliation_item ON group_id = recon.id
         JOIN document paper ON paper.id = doc_id JOIN third_party party ON party.id = paper.third_party_id
         WHERE txn_id = txn.id AND is_of_till(party.name))) AS told
     WHERE period.id = $1 AND told_on < start_date
     GROUP BY 1 HAVING sum(debit - credit) > 0 ORDER BY 1`,
    [periodId],
  );

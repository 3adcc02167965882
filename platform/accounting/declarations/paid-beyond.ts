import type { Reader } from "../core/database";
import { answerSql } from "../pieces/answers";
import type { Day } from "../records/days";
import type { ReturnFacts } from "./return-facts";

/** What customers paid beyond their invoices until a day; a euro may come of rounding, or of a bank's fee. */
export const paidBeyond = (tx: Reader, until: Day) =>
  tx.all<ReturnFacts["paid_beyond"][number]>(
    `WITH paid AS MATERIALIZED (
       SELECT doc_id, max(value_date) AS day FROM document JOIN reconciliation_item item ON doc_id = document.id
       JOIN reconciliation_group recon ON recon.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
       WHERE nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT') AND stage NOT IN ('rejected', 'cancelled')
         AND ${answerSql("document", "booked_in_franchise")} IS DISTINCT FROM 'replaced'
       GROUP BY doc_id, document.amount, stage
       -- Large books are spared all that was paid to the cent.
       HAVING stage = 'reversed' OR sum(item.amount) > document.amount OR bool_or(txn.amount > (
         SELECT sum(amount) FROM reconciliation_item whole WHERE whole.group_id = recon.id)))
     SELECT concat_ws(' ', party.name, document.metadata->>'invoice_number') AS name, doc_id, -open_balance_eur AS amount,
       is_of_till(party.name) AS is_till
     FROM paid JOIN document ON document.id = doc_id
     CROSS JOIN LATERAL (SELECT open_balance_eur FROM v_open_doc_balance open WHERE open.id = doc_id) AS balance
     LEFT JOIN third_party party ON party.id = third_party_id
     WHERE open_balance_eur < -1 AND day <= $1
     ORDER BY doc_date, document.id`,
    [until],
  );

import type { Reader } from "../core/database";
import { answerSql } from "../pieces/answers";
import { formerRests } from "../reconciliation/direct-categories";
import type { Day } from "../records/days";
import type { Named } from "../records/declarations";
import { isPaidOnline } from "../records/sales-sources";
import { isAside } from "./sold-and-paid";
import type { Sign } from "./told-before";

export interface PaidBeyond extends Sign {
  readonly amount: number;
  /** As much is still to come since the former books: from him, from nobody who is named, or by card. */
  readonly may_be_former: boolean;
  readonly is_till: boolean;
  /** Some customers of that till book online, and have paid ahead. */
  readonly is_ahead: boolean;
  /** Other invoices of that client wait for as much: these are named instead. */
  readonly is_awaited: boolean;
  /** An entry had ended it without a payment: as a loss, or by a discount. */
  readonly is_given_up: boolean;
  readonly party: string | null;
  /** Another customer's invoice that waits for just this sum, or for a card service's fee more. */
  readonly meant: Named | null;
  /** Of a till: invoices of just this sum that it is said to count too. */
  readonly maybe_apart: readonly Named[] | null;
  /** What paid it, where that was more than one movement. */
  readonly payments: readonly Named[] | null;
}

const sold = "'FACTURE_CLIENT', 'ACOMPTE_CLIENT'";
const bought = "'FACTURE_FOURNISSEUR', 'ACOMPTE_FOURNISSEUR'";

/**
 * In SQL: pieces for which more was paid than they ask for, with the day of the last payment. A euro may come of
 * rounding, or of a bank's fee.
 */
const overpaid = (natures: string, others = "false") => `(
  WITH paid AS MATERIALIZED (
    SELECT doc_id, max(value_date) AS day FROM document JOIN reconciliation_item item ON doc_id = document.id
    JOIN reconciliation_group recon ON recon.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
    WHERE nature IN (${natures}) AND stage NOT IN ('rejected', 'cancelled')
      AND ${answerSql("document", "booked_in_franchise")} IS DISTINCT FROM 'replaced'
    GROUP BY doc_id, document.amount, stage
    -- Large books are spared all that was paid to the cent.
    HAVING ${others} OR stage = 'reversed' OR sum(item.amount) > document.amount OR bool_or(abs(txn.amount) > (
      SELECT sum(amount) FROM reconciliation_item whole WHERE whole.group_id = recon.id)))
  SELECT document.id, third_party_id, payment_sign(document) AS sign, doc_date, day, -open_balance_eur AS amount
  FROM paid JOIN document ON document.id = doc_id
  CROSS JOIN LATERAL (SELECT open_balance_eur FROM v_open_doc_balance open WHERE open.id = doc_id) AS balance
  WHERE open_balance_eur < -1)`;

/**
 * In SQL: later pieces of the same party that were due until a day, or paid in part. Of one for which nobody has paid
 * anything all has to be there: else he is just late.
 */
const unpaidSince = (until: string) => `
  document JOIN v_open_doc_balance balance ON balance.id = document.id
  CROSS JOIN LATERAL (SELECT coalesce(paid_on, due_date, doc_date + 30) AS expected_on) AS told
  WHERE third_party_id = over.third_party_id AND payment_sign(document) = over.sign
    AND nature IN (${sold}, ${bought}) AND is_ready(document) AND left_to_pay > 0
    AND doc_date BETWEEN over.doc_date AND ${until} AND expected_on <= ${until}
    AND (paid_on IS NOT NULL OR left_to_pay <= over.amount)`;

const isGivenUp = (piece: string) => `${piece} IN (SELECT doc_id FROM v_given_up)`;

/** What customers paid beyond their invoices until a day. With their cards some pay a tip: a till has that each month. */
export const paidBeyond = (tx: Reader, until: Day) =>
  tx.all<PaidBeyond>(
    `SELECT 'paidBeyond' AS sign, piece_name(document) AS name,
       over.id AS doc_id, over.amount, is_till, party.id AS party, EXISTS (
         SELECT FROM sales_source own
         WHERE ${isPaidOnline} AND source_says(own, document.sales_source_id, document.sold_until) = 'same') AS is_ahead,
       CASE WHEN is_till AND over.amount < document.amount / 10 THEN party.id END AS habit,
       is_given_up, NOT is_till AND NOT is_given_up AND sum(over.amount) OVER (PARTITION BY over.third_party_id ORDER BY over.doc_date, over.id)
         <= coalesce((SELECT sum(left_to_pay) FROM ${unpaidSince("$1")}), 0) AS is_awaited,
       EXISTS (SELECT FROM v_former_invoices former
         WHERE direction = 'CLIENT' AND open_balance >= over.amount
           AND (former.third_party_id = party.id OR is_of_till(third_party_name)))
         -- Card services keep their fee.
         OR (${formerRests.valeurs_encaissement}) >= over.amount * 0.9
         -- Nobody knows yet who owed what when the books began.
         OR balances_begin() IS NULL AND former_file() IS NULL
           AND coalesce(over.doc_date < taken_over_on() + 61, false) AS may_be_former,
       (SELECT jsonb_build_object('name', piece_name(sale), 'doc_id', sale.id)
        FROM document sale JOIN v_open_doc_balance balance ON balance.id = sale.id
        JOIN third_party buyer ON buyer.id = sale.third_party_id AND buyer.id <> over.third_party_id
        WHERE sale.nature IN (${sold}) AND is_ready(sale) AND sale.doc_date <= $1 AND NOT is_of_till(buyer.name)
          AND left_to_pay BETWEEN over.amount AND over.amount * 1.035 + 0.25
        ORDER BY left_to_pay, abs(sale.doc_date - over.doc_date), sale.id LIMIT 1) AS meant,
       (SELECT jsonb_agg(jsonb_build_object('name', name, 'doc_id', id) ORDER BY name)
        FROM (SELECT id, piece_name(sale) AS name, sale.amount, sum(sale.amount) OVER () AS in_all FROM document sale
          WHERE is_till AND ${isAside("sale", "invoices_counted")} AND sale.doc_date BETWEEN over.doc_date - 31 AND over.doc_date
            AND metadata #>> '{answers,invoices_counted,about,0}' = over.id) AS counted
        WHERE over.amount IN (amount, in_all)) AS maybe_apart,
       (SELECT jsonb_agg(jsonb_build_object('name', txn.label, 'doc_id', txn.document_id, 'movement', txn.id)
          ORDER BY value_date, txn.id)
        FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
        JOIN bank_transaction txn ON txn.id = txn_id
        WHERE doc_id = over.id HAVING count(*) > 1) AS payments
     FROM ${overpaid(sold, isGivenUp("doc_id"))} AS over JOIN document ON document.id = over.id
     CROSS JOIN LATERAL (SELECT ${isGivenUp("over.id")} AS is_given_up) AS ended
     LEFT JOIN third_party party ON party.id = over.third_party_id
     CROSS JOIN LATERAL (SELECT is_of_till(party.name) AS is_till) AS sold
     WHERE day <= $1 ORDER BY over.doc_date, over.id`,
    [until],
  );

/**
 * In SQL, in the period in which it shows: pieces that look unpaid while their party's money went to another one. Of
 * what was paid too much the oldest take their part first.
 */
export const paidWithAnother = `
  period CROSS JOIN LATERAL (
    SELECT third_party_id, sign, sum(amount) AS amount, min(doc_date) AS doc_date, max(day) AS day
    FROM ${overpaid(`${sold}, ${bought}`)} AS piece
    WHERE day <= end_date GROUP BY third_party_id, sign) AS over
  CROSS JOIN LATERAL (
    SELECT document.id, least(left_to_pay,
        over.amount + left_to_pay - sum(left_to_pay) OVER (ORDER BY doc_date, document.id)) AS part,
      greatest(expected_on, over.day) AS shown_on
    FROM ${unpaidSince("end_date")}) AS open
  JOIN document ON document.id = open.id AND original_currency IS NULL
    AND shown_on BETWEEN start_date AND end_date`;

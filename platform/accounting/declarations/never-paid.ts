import type { Reader } from "../core/database";
import type { Named } from "../records/declarations";
import type { Filing } from "./filing";

/** A piece for which no money ever moved, or hardly any: something else may have counted it, or its payment. */
export interface NeverPaid extends Named {
  readonly kind: "sale" | "purchase" | "fees" | "credit" | "pay" | "tax";
  readonly amount: number;
  /** Its own paper says that its customer has paid. */
  readonly says_paid: boolean;
  /** Then a till that was said not to count it may do so. */
  readonly is_beside_till: boolean;
}

/** In SQL, of a customer's invoice or deposit: "payé par carte le 08/09", "Facture acquittée". */
const saysPaid = `EXISTS (
  SELECT FROM source_file WHERE source_file.id = document.source_file_id
    AND extract_json->>'description' ~* '\\m((pay|r[eé]gl)[eé]e?s? (par|en|le|via)\\M|acquitt[eé])')`;

/** In SQL: its owner said that no till, service or shop counts it. */
const isBesideTill = `EXISTS (
  SELECT FROM sales_source source
  WHERE source_says(source, CASE nature WHEN 'ACOMPTE_CLIENT' THEN 'deposits' ELSE 'invoices' END, doc_date) IN ('apart', 'none'))`;

/** In SQL, of a till's closing: vouchers come weeks later, and customers pay what was sold on account. */
const isToCome = `(
  SELECT sum(value::numeric) FROM jsonb_each_text(closing_means(document))
  WHERE key IN ('vouchers', 'cheque', 'later'))`;

/** Chosen before anything is asked of them: large books have few such pieces. */
const open = `
  SELECT document.id, nature, third_party_id AS party_id, nature LIKE '%_CLIENT' AS is_sale, left_to_pay AS amount,
    payment_sign(document) AS sign, doc_date, coalesce(due_date, doc_date + 30) AS due, booked_on, written_at,
    piece_name(document) AS name,
    is_till, is_fees, says_paid
  FROM (
    SELECT document.* FROM period
    JOIN document ON doc_date BETWEEN CASE WHEN $2 THEN start_date ELSE books_begin() END AND end_date
    LEFT JOIN (SELECT doc_id, sum(amount) AS paid FROM reconciliation_item GROUP BY doc_id) AS item
      ON doc_id = document.id
    WHERE period.id = $1 AND is_ready(document) AND payment_sign(document) <> 0 AND nature <> 'OD'
      -- The cards of a closing may be paid, and not what members were debited.
      AND (paid IS NULL OR nature = 'FACTURE_CLIENT' AND paid < document.amount / 2)
    OFFSET 0) AS document
  LEFT JOIN third_party party ON party.id = third_party_id
  CROSS JOIN LATERAL (SELECT nature = 'FACTURE_CLIENT' AND is_of_till(party.name) AS is_till) AS sold
  CROSS JOIN LATERAL (SELECT bills_fees(document) AS is_fees,
    nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT') AND NOT is_till AND ${saysPaid} AS says_paid) AS told
  CROSS JOIN LATERAL (
    SELECT min(entry_date) AS booked_on, min(header.created_at) AS written_at, bool_or(EXISTS (
      SELECT FROM journal_entry_line WHERE header_id = header.id AND account_code ~ '^445[67]')) AS bears_vat
    FROM standing_entries() header WHERE source_doc_id = document.id AND source_txn_id IS NULL) AS entry
  JOIN v_open_doc_balance balance ON balance.id = document.id
  WHERE ($3 OR bears_vat OR is_fees OR says_paid) AND left_to_pay > 0
    AND (NOT EXISTS (SELECT FROM reconciliation_item WHERE doc_id = document.id)
      OR is_till AND left_to_pay - coalesce(${isToCome}, 0) > document.amount / 2)`;

/**
 * The last day that all accounts in use have told. Savings tell next to nothing, and a former bank nothing any more.
 */
const lastTold = `
  SELECT min(last) FROM (
    SELECT max(value_date) AS last, count(*) AS own, sum(count(*)) OVER () AS movements FROM bank_transaction
    WHERE value_date BETWEEN (SELECT max(value_date) - 90 FROM bank_transaction WHERE value_date <= until) AND until
    GROUP BY bank_account_id) AS account
  WHERE own >= movements / 5`;

/** Days within which four of five pieces of a party, bought and sold apart, got their first payment. */
const usual = `
  SELECT known.party_id, known.is_sale, day,
    percentile_disc(0.8) WITHIN GROUP (ORDER BY greatest(paid_on - doc_date, 0)) AS days,
    max(doc_date) AS last_paid
  FROM (SELECT DISTINCT party_id, is_sale FROM open) AS known
  JOIN document ON third_party_id = party_id AND nature LIKE '%_CLIENT' = is_sale AND is_ready(document)
  CROSS JOIN LATERAL (
    SELECT min(coalesce(value_date, doc_date)) AS paid_on
    FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
    LEFT JOIN bank_transaction txn ON txn.id = txn_id
    WHERE doc_id = document.id) AS payment
  JOIN bank ON paid_on <= day
  GROUP BY known.party_id, known.is_sale, day`;

/**
 * A payout that was told for a later closing: it came before that one's last day was over, and this one had to wait
 * for it. Platforms keep up to a fifth. Weekly ones all get a part of theirs so: several don't add up to it.
 */
const isPaidByLater = `
  EXISTS (SELECT FROM document later
   JOIN reconciliation_item item ON doc_id = later.id JOIN reconciliation_group recon ON recon.id = group_id
   JOIN bank_transaction txn ON txn.id = txn_id
   WHERE later.third_party_id = party_id AND later.nature = open.nature AND later.doc_date > open.doc_date
     AND value_date <= least(later.doc_date, day)
   GROUP BY later.id HAVING sum(item.amount) >= open.amount * 0.8)`;

/** What was taken at the desk went to the invoice that its customer got there: both count it. */
const isPaidForInvoice = `
  age > 5 AND EXISTS (
    SELECT FROM bank_transaction txn JOIN reconciliation_group recon ON txn_id = txn.id
    JOIN reconciliation_item ON group_id = recon.id JOIN document invoice ON invoice.id = doc_id
    JOIN third_party customer ON customer.id = invoice.third_party_id
    WHERE txn.amount = open.amount AND value_date BETWEEN open.doc_date AND least(open.doc_date + 7, day)
      AND invoice.nature = open.nature AND NOT is_of_till(customer.name)
      AND invoice.doc_date BETWEEN open.doc_date - 1 AND open.doc_date)`;

/** Money around its day that was told for something else: not for another month of the same subscription. */
const isToldElsewhere = (sum: string) => `EXISTS (
  SELECT FROM bank_transaction txn JOIN reconciliation_group recon ON txn_id = txn.id
  WHERE txn.amount * sign ${sum}
    AND value_date BETWEEN doc_date - 15 AND least(doc_date + 45, day)
    AND NOT EXISTS (
      SELECT FROM reconciliation_item JOIN document other ON other.id = doc_id
      WHERE group_id = recon.id AND other.third_party_id = party_id
        AND other.doc_date NOT BETWEEN open.doc_date - 15 AND open.doc_date + 15))`;

/** The same sum, where it isn't one of many sales at one price. Who needn't pay yet isn't behind it. */
const isPaidElsewhere = `
  amount >= 100 AND (nature = 'FRAIS' OR late > 0) AND ${isToldElsewhere("= open.amount")}
  AND (SELECT count(*) FROM document alike
    WHERE alike.amount = open.amount AND payment_sign(alike) = sign AND is_ready(alike)
      AND alike.doc_date BETWEEN open.doc_date - 60 AND open.doc_date + 60) <= 3`;

/** Else a customer just owes it: its VAT is right, and who doesn't pay is named among what there is to do. */
const mayCountTwice = `(
  ${isToldElsewhere("BETWEEN open.amount * 0.95 AND open.amount")}
  OR EXISTS (
    SELECT FROM document closing JOIN third_party till ON till.id = closing.third_party_id
    WHERE closing.nature = open.nature AND closing.amount >= open.amount AND is_of_till(till.name)
      AND closing.doc_date BETWEEN open.doc_date - 1 AND open.doc_date + 31))`;

/**
 * Pieces without any payment that are older than those of their party usually get. A month names each one once: what
 * is still owed needs no answer. A year names all of its own, by what the bank has told since.
 */
export const neverPaid = (tx: Reader, { period_id, code, form_type }: Filing) =>
  tx.all<NeverPaid>(
    `WITH bank AS MATERIALIZED (
       -- Until its next statement comes, the bank says nothing of anybody's payment.
       SELECT which, until, (${lastTold}) AS day, (
         SELECT max(former.created_at) FROM fiscal_declaration former JOIN period told ON told.id = period_id
         WHERE which = 'before' AND form_code = 'CA3' AND told.end_date <= until) AS told_at
       FROM period CROSS JOIN LATERAL (VALUES
         ('now', CASE WHEN $2 THEN 'infinity' ELSE end_date END),
         ('before', CASE WHEN $2 THEN '-infinity' ELSE start_date - 1 END)) AS looked (which, until)
       WHERE period.id = $1
     ), open AS MATERIALIZED (${open}
     ), usual AS MATERIALIZED (${usual}
     ), named AS (
       SELECT open.*, which
       -- What came back since, as a till was said not to count it, was in no return.
       FROM open JOIN bank ON booked_on <= until AND (written_at < told_at) IS NOT FALSE
       LEFT JOIN usual USING (party_id, is_sale, day)
       CROSS JOIN LATERAL (
         SELECT day - doc_date AS age, day - due AS late, coalesce(days, 0) AS usual) AS waited
       WHERE CASE
           WHEN is_till THEN age > usual + 20 AND NOT ${isPaidByLater} OR ${isPaidForInvoice}
           -- Its money came with that of others: payouts take a week or two.
           WHEN says_paid THEN age > usual + 14
           -- Cards may be debited in the month after that of their statement.
           WHEN nature = 'FRAIS' THEN age > 50
           WHEN nature = 'BULLETIN_PAIE' THEN age > 25
           WHEN nature = 'AVIS_FISCAL' THEN late > 15
           WHEN is_fees THEN age > 40
           -- A customer may keep his for the next order.
           WHEN nature = 'AVOIR_CLIENT' THEN age > 60 AND last_paid > doc_date
           WHEN nature LIKE 'AVOIR_%' THEN age > 60
           ELSE (late > 15 AND age > usual + 20 AND last_paid > doc_date OR late > 60 AND age > usual + 30)
             AND ($2 OR NOT is_sale OR ${mayCountTwice}) END
         OR NOT is_till AND ${isPaidElsewhere}
     )
     SELECT id AS doc_id, name, amount, says_paid, says_paid AND ${isBesideTill} AS is_beside_till, CASE
         WHEN nature LIKE 'AVOIR_%' THEN 'credit'
         WHEN nature = 'BULLETIN_PAIE' THEN 'pay'
         WHEN nature = 'AVIS_FISCAL' THEN 'tax'
         WHEN is_fees THEN 'fees'
         WHEN is_sale THEN 'sale'
         ELSE 'purchase' END AS kind
     FROM named GROUP BY id, name, amount, says_paid, nature, is_fees, is_sale, doc_date
     HAVING bool_and(which = 'now') ORDER BY doc_date, id`,
    [period_id, code !== "CA3", form_type === "LIASSE"],
  );

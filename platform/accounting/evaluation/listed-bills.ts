import type { Reader } from "../core/database";
import { inWork } from "../core/ties";
import { isReversible } from "../entries/reverse";
import { answerSql } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import type { Day } from "../records/days";

const ofLists = ["bills_listed", "list_booked"] as const;

/** In SQL: whether someone is asked about a list of this piece. */
const isAsked = (piece: string) =>
  `(${ofLists.map((code) => `coalesce(${piece}.blocking_reasons @> '[{"code": "${code}"}]', false)`).join(" OR ")})`;

/** In SQL: whether someone has answered that, or left it aside. */
const isTold = (piece: string) =>
  `(${ofLists
    .map(
      (code) => `${answerSql(piece, code)} IS NOT NULL
        OR coalesce(${piece}.metadata->'skipped_blockings' @> '[{"code": "${code}"}]', false)`,
    )
    .join(" OR ")})`;

/** In SQL: what may list others: a supplier's bill, and what a till took in a month. */
const mayList = `(document.nature = 'FACTURE_FOURNISSEUR' OR document.nature = 'FACTURE_CLIENT' AND EXISTS (
  SELECT FROM third_party WHERE id = document.third_party_id AND is_of_till(name)))`;

const priceOf = (bill: string) =>
  `${bill}.amount * CASE ${bill}.nature WHEN 'AVOIR_FOURNISSEUR' THEN -1 ELSE 1 END`;

/** In SQL: each receipt rounds its VAT, and the invoice of them all does so once. */
const addsUp = (sum: string, bills: string) => `abs(${sum} - document.amount) <= 0.01 * (${bills})`;

/**
 * In SQL: all that a supplier billed on some days in a row, when it adds up to his later `document`, which
 * then may only list it. Of tickets, and of the days of a till, it is a whole month: some small prices add up to
 * anything.
 */
const listedBills = `(
  WITH day AS (
    SELECT *, sum(price) OVER up_to_here AS all_prices, sum(cardinality(bills)) OVER up_to_here AS all_bills,
      min(doc_date) OVER month AS month_from, max(doc_date) OVER month AS month_to
    FROM (
      SELECT nature IN ('FRAIS', 'FACTURE_CLIENT') AS is_ticket, doc_date, array_agg(id ORDER BY id) AS bills,
        sum(${priceOf("other")}) AS price
      FROM document other
      WHERE other.third_party_id = document.third_party_id AND other.id <> document.id
        AND CASE document.nature WHEN 'FACTURE_CLIENT' THEN other.nature = document.nature
          ELSE other.nature IN ('FACTURE_FOURNISSEUR', 'AVOIR_FOURNISSEUR', 'FRAIS') END
        AND counts(other) AND other.amount <> 0
        AND other.doc_date BETWEEN document.doc_date - 45 AND document.doc_date
      GROUP BY is_ticket, doc_date) AS billed
    WINDOW up_to_here AS (PARTITION BY is_ticket ORDER BY doc_date),
      month AS (PARTITION BY is_ticket, date_trunc('month', doc_date)))
  SELECT listed.bills FROM day first
  JOIN day last ON last.is_ticket = first.is_ticket AND last.doc_date >= first.doc_date
    AND ${addsUp(
      "last.all_prices - first.all_prices + first.price",
      "last.all_bills - first.all_bills + cardinality(first.bills)",
    )}
    AND (NOT first.is_ticket OR (first.doc_date, last.doc_date) = (first.month_from, first.month_to))
  CROSS JOIN LATERAL (
    SELECT array_agg(id ORDER BY id) AS bills FROM day, unnest(day.bills) AS id
    WHERE is_ticket = first.is_ticket AND doc_date BETWEEN first.doc_date AND last.doc_date) AS listed
  WHERE cardinality(listed.bills) > 1
  ORDER BY abs(last.all_prices - first.all_prices + first.price - document.amount),
    last.doc_date - first.doc_date LIMIT 1)`;

/** In SQL: the bills that it was asked about. Another one of these days may have come since, which it doesn't list. */
const askedBills = `(
  SELECT array_agg(other.id ORDER BY other.id) AS bills
  FROM jsonb_array_elements_text(coalesce(document.metadata #> '{answers,bills_listed,about}', jsonb_path_query_first(
    document.blocking_reasons, '$[*] ? (@.code == "bills_listed").about'))) AS asked (id)
  JOIN document other ON other.id = asked.id AND other.third_party_id = document.third_party_id AND counts(other)
  HAVING ${addsUp(`sum(${priceOf("other")})`, "count(*)")})`;

/**
 * The bills that this one adds up: suppliers send a list of what they billed in a week or a month, and an invoice
 * of what was taken with their card, a ticket each time.
 */
export async function findListedBills(
  tx: Reader,
  { id }: Pick<Piece, "id">,
): Promise<readonly string[]> {
  const found = await tx.first<{ bills: string[] }>(
    `SELECT coalesce(asked.bills, listed.bills) AS bills
     FROM document LEFT JOIN LATERAL ${askedBills} AS asked ON true
     LEFT JOIN LATERAL ${listedBills} AS listed ON asked.bills IS NULL
     WHERE document.id = $1 AND ${mayList}`,
    [id],
  );
  return found?.bills ?? [];
}

export interface BookedList {
  readonly id: string;
  readonly name: string;
  readonly date: Day;
  readonly bills: readonly string[];
}

/** A list that was approved as a bill before the last of its bills came. */
export function findBookedList(tx: Reader, { id }: Piece): Promise<BookedList | undefined> {
  return tx.first(
    `SELECT document.id, document.doc_date AS date, bills,
       coalesce(document.metadata->>'invoice_number', document.label, '') AS name
     FROM document mine JOIN document USING (third_party_id) CROSS JOIN LATERAL ${listedBills} AS listed
     WHERE mine.id = $1 AND mine.nature IN ('FACTURE_FOURNISSEUR', 'FRAIS', 'FACTURE_CLIENT')
       AND ${mayList}
       AND document.doc_date BETWEEN mine.doc_date AND mine.doc_date + 45 AND mine.id = ANY (bills)
       AND document.amount > mine.amount
       -- One of the bills asks for all.
       AND NOT EXISTS (SELECT 1 FROM document other
         WHERE other.id = ANY (bills || document.id) AND other.id <> mine.id
           AND (${isTold("other")} OR ${isAsked("other")} AND NOT ${isAsked("mine")}))
       AND EXISTS (SELECT 1 FROM journal_entry_header header
         WHERE source_doc_id = document.id AND ${isReversible})
     ORDER BY document.doc_date LIMIT 1`,
    [id],
  );
}

/** Lists that were read before the last of their bills, and took themselves for one. */
export async function overtakenLists(tx: Reader, ids: readonly string[]): Promise<string[]> {
  const found = await tx.all<{ id: string }>(
    // Of hundreds that wait only those whose bills came.
    `SELECT document.id FROM (
       SELECT * FROM document WHERE ${mayList} AND ${inWork} AND document.id <> ALL ($1)
         AND EXISTS (SELECT 1 FROM document bill
           WHERE bill.id = ANY ($1) AND bill.third_party_id = document.third_party_id
             AND bill.doc_date BETWEEN document.doc_date - 45 AND document.doc_date)
         AND NOT ${isAsked("document")} AND NOT ${isTold("document")} OFFSET 0) AS document
     CROSS JOIN LATERAL ${listedBills} AS listed
     WHERE bills && $1::text[]`,
    [ids],
  );
  return found.map((list) => list.id);
}

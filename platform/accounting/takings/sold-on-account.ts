import type { Reader } from "../core/database";
import type { TiesOf } from "../core/ties";
import { answerSql, toldApart } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { add, type Cents, subtract, toCents } from "../records/money";
import { inRow } from "./told-sales";

interface Closing {
  readonly id: string;
  readonly name: string;
  readonly sold: number;
  /** From its day to that of the invoice. */
  readonly days: number;
  /** Its paper calls it so: else it is what no means of payment explains. */
  readonly is_printed: boolean;
  readonly is_of_month: boolean;
}

/** What a till counts "en compte", and its customer is billed for later. */
export interface SoldOnAccount {
  readonly parts: readonly { readonly piece: Closing; readonly amount: Cents }[];
  /** Other sales may come to it by chance, or be less than all that was sold so. */
  readonly isOnlySum: boolean;
}

/** The closings that count already what a customer's invoice tells. */
export async function findSoldOnAccount(
  tx: Reader,
  piece: Piece,
  total: Cents,
): Promise<SoldOnAccount | undefined> {
  const closings = await tx.all<Closing>(
    `SELECT closing.id, coalesce(closing.metadata->>'invoice_number', party.name) AS name, sold,
       invoice.doc_date - closing.doc_date AS days, closing_means(closing)->>'later' IS NOT NULL AS is_printed,
       date_trunc('month', closing.doc_date) = date_trunc('month', invoice.doc_date - 10) AS is_of_month
     FROM document invoice
     JOIN third_party customer ON customer.id = invoice.third_party_id AND NOT is_of_till(customer.name)
     JOIN document closing ON ${isBilledBy("closing", "invoice")} AND counts(closing)
     JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
     CROSS JOIN LATERAL (SELECT sold_on_account(closing) AS sold) AS told
     LEFT JOIN v_open_doc_balance balance ON balance.id = closing.id
     LEFT JOIN v_open_doc_balance own ON own.id = invoice.id
     WHERE invoice.id = $1 AND closing.id <> ALL ($2) AND sold > 0
       -- Each of them has its own money. An invoice that was put aside has none, nor a balance.
       AND NOT coalesce(balance.left_to_pay <= 0 AND own.left_to_pay <= 0, false)
     ORDER BY closing.doc_date DESC, closing.id`,
    [piece.id, toldApart(piece, "payment_counted")],
  );
  if (closings.length === 0) return undefined;
  const all = closings.map((one) => ({ piece: one, amount: toCents(one.sold) }));
  const ofMonth = all.filter((one) => one.piece.is_of_month);
  const { billed, waiting, last } = await toldBefore(tx, piece, ofMonth);
  const left = subtract(add(...ofMonth.map(({ amount }) => amount)), toCents(billed));
  const others = waiting.map(toCents).filter((amount) => amount < left);
  const isAll = left === total || left === add(total, ...others);
  const exact = isAll ? ofMonth : inRow(total, all, 7);
  const parts = exact ?? (left > total && last !== "keep" ? ofMonth : []);
  const isPrinted = parts.every((one) => one.piece.is_printed);
  if (parts.length === 0 || !(exact || isPrinted)) return undefined;
  return { parts, isOnlySum: last ? last === "keep" : !exact || !isPrinted };
}

/** In SQL: a till may have counted what an invoice tells. */
const isBilledBy = (closing: string, invoice: string) =>
  `${closing}.nature = 'FACTURE_CLIENT' AND ${invoice}.nature = 'FACTURE_CLIENT'
    AND ${closing}.doc_date BETWEEN ${invoice}.doc_date - 45 AND ${invoice}.doc_date`;

/** What other customers were billed for of these closings, or may be, and what was said of this one's last invoice. */
async function toldBefore(tx: Reader, { id }: Piece, ofMonth: SoldOnAccount["parts"]) {
  const told = await tx.first<{
    readonly billed: number;
    readonly waiting: readonly number[];
    readonly last: "keep" | "reject" | null;
  }>(
    `SELECT coalesce(sum(other.amount) FILTER (WHERE answer = 'reject'
         AND other.metadata #> '{answers,payment_counted,about}' ?| $2), 0) AS billed,
       coalesce(array_agg(other.amount) FILTER (WHERE answer IS NULL AND counts(other)
         AND date_trunc('month', other.doc_date - 10) = date_trunc('month', mine.doc_date - 10)), '{}') AS waiting,
       (array_agg(answer ORDER BY other.doc_date DESC) FILTER (WHERE answer IS NOT NULL AND other.third_party_id = mine.third_party_id))[1] AS last
     FROM document mine JOIN document other ON other.id <> mine.id AND other.nature = 'FACTURE_CLIENT'
       AND other.doc_date BETWEEN mine.doc_date - 62 AND mine.doc_date + 31
     JOIN third_party party ON party.id = other.third_party_id AND NOT is_of_till(party.name)
     CROSS JOIN LATERAL (SELECT ${answerSql("other", "payment_counted")} AS answer) AS told
     WHERE mine.id = $1 AND (answer IS NULL OR answer IN ('keep', 'reject'))`,
    [id, ofMonth.map((one) => one.piece.id)],
  );
  return told ?? { billed: 0, waiting: [], last: null };
}

const isAsked = `document.blocking_reasons @> '[{"code": "payment_counted"}]'`;

/** Closings often come after the invoice, and their cash is taken off when they are read. */
export const soldOnAccountTies: TiesOf = (changed) => [
  [
    [
      ...changed.telling("document", "amount", "doc_date", "stage", "third_party_id").ids,
      ...changed.in("reconciliation_item").values("doc_id"),
    ],
    `SELECT document.id FROM document closing JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
     JOIN document ON ${isBilledBy("closing", "document")} AND counts(document)
     JOIN third_party customer ON customer.id = document.third_party_id AND NOT is_of_till(customer.name)
     WHERE closing.id = ANY ($)
       AND (sold_on_account(closing) > 0 OR ${isAsked})`,
  ],
  // Together they may be all that was sold so.
  [
    changed.telling("document", "amount", "doc_date", "stage", "third_party_id").ids,
    `SELECT document.id FROM document other JOIN document ON document.nature = other.nature AND document.id <> other.id
       AND document.doc_date BETWEEN other.doc_date - 31 AND other.doc_date + 31
     WHERE other.id = ANY ($) AND other.nature = 'FACTURE_CLIENT' AND ${isAsked}`,
  ],
];

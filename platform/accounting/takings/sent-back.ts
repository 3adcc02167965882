import type { Reader } from "../core/database";
import { type RowChange, rowOf } from "../core/recorded";
import type { TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { isNamedBy } from "../records/bank-texts";
import { groupBy } from "../records/group";
import { add, type Cents, subtract, toCents, total } from "../records/money";
import { isOfTill } from "../records/settling";
import { isUsualFee, type ToldMeans } from "../records/takings";
import { forPayer } from "../records/till-reports";
import { isLikelySentBack } from "./less-sent-back";

/** What nobody paid of a month's closings that count members' debits too. */
export interface SentBack {
  readonly sum: Cents;
  readonly parts: readonly { readonly id: string; readonly name: string; readonly amount: Cents }[];
}

interface Closing {
  readonly id: string;
  readonly name: string;
  readonly left: number;
  readonly means: ToldMeans & { readonly later: number | null };
  /** Whoever paid by card has reached the bank. */
  readonly is_over: boolean;
  readonly statement: string;
  readonly collected: number;
  readonly says: string;
}

/** In SQL: a collector's statement that was left out, as a till's closings count its debits. Few companies have one. */
const isOfCountedDebits = (statement: string) =>
  `${statement}.sales_source_id = ANY (ARRAY(SELECT id FROM sales_source WHERE kind = 'debits'))
   AND NOT counts(${statement}) AND ${holdersOf(statement)} IS NOT NULL`;

/** In SQL: the closings that were said to count its sales; former versions asked by another code. */
const holdersOf = (statement: string) =>
  `coalesce(${statement}.metadata #> '{answers,sales_told_twice,about}', ${statement}.metadata #> '{answers,payment_counted,about}')`;

const isOfMonth = (closing: string, statement: string) =>
  `date_trunc('month', ${closing}.doc_date) = ${monthOf(statement)}`;

const monthOf = (statement: string) => `date_trunc('month', ${statement}.sold_until)::date`;

/** In SQL: the day up to which the bank's last statement tells. */
const lastTold = `
  SELECT greatest(value_date, (SELECT max(day) FROM v_printed_balance balance WHERE balance.document_id = txn.document_id))
  FROM bank_transaction txn ORDER BY value_date DESC LIMIT 1`;

/**
 * A till that doesn't tell its cards doesn't tell either what its members were debited. What was sent back of it shows
 * once their collector and the cards have paid: it is what is left. Only its owner knows that it was nothing else.
 */
export async function findSentBack(
  tx: Reader,
  { id, facts }: Piece,
): Promise<SentBack | undefined> {
  if (facts.kind !== "invoice" || facts.side !== "sale" || !isOfTill(facts.receiver?.name)) {
    return undefined;
  }
  const statements = await tx.all<{ readonly id: string }>(
    `SELECT statement.id FROM document mine
     JOIN document statement ON statement.doc_date BETWEEN mine.doc_date - 31 AND mine.doc_date + 35
       AND ${isOfMonth("mine", "statement")} AND ${isOfCountedDebits("statement")}
     WHERE mine.id = $1`,
    [id],
  );
  // Few closings have one beside them, and what follows is slow to plan.
  if (statements.length === 0) return undefined;
  const closings = await tx.all<Closing>(
    `SELECT closing.id, coalesce(closing.metadata->>'invoice_number', party.name) AS name, left_to_pay AS left,
       closing_means(closing) AS means, closing.doc_date + 7 <= (${lastTold}) AS is_over,
       statement.id AS statement, statement.amount AS collected, closing_says(statement) AS says
     FROM document mine JOIN third_party party ON party.id = mine.third_party_id
     JOIN document statement ON statement.id = ANY ($2)
     JOIN document closing ON closing.third_party_id = party.id AND closing.nature = mine.nature
       AND ${isOfMonth("closing", "statement")} AND counts(closing)
     JOIN v_open_doc_balance balance ON balance.id = closing.id
     WHERE mine.id = $1 AND NOT EXISTS (
       SELECT FROM bank_transaction txn LEFT JOIN reconciliation_group recon ON recon.txn_id = txn.id
       WHERE recon.id IS NULL AND txn.amount > 0
         AND value_date BETWEEN ${monthOf("statement")} AND ${monthOf("statement")} + 35)
     ORDER BY closing.doc_date, closing.id`,
    [id, statements.map((one) => one.id)],
  );
  return [...groupBy(closings, ({ statement }) => statement).values()]
    .map(sentBackOf)
    .find((found) => found?.parts[0]?.id === id);
}

const sumOf = (all: readonly { readonly amount: number }[]) =>
  total(all.map(({ amount }) => amount));

function sentBackOf(closings: readonly Closing[]): SentBack | undefined {
  const [{ collected, says } = { collected: 0, says: "" }] = closings;
  const payouts = closings.flatMap(({ means }) => means.payouts);
  const paidOut = payouts.filter(({ label }) => isNamedBy(label, says));
  if (paidOut.length === 0) return undefined;
  // What he keeps for his work stays to be paid by his bill.
  let kept = Math.max(0, subtract(toCents(collected), sumOf(paidOut)));
  const parts = closings.flatMap(({ id, name, left, means, is_over }) => {
    if (!is_over || means.card !== null) return [];
    const { open } = forPayer("", { open: toCents(left), means }, "card");
    const unpaid = Math.max(0, subtract(open, toCents(means.later ?? 0)));
    const amount = Math.max(0, unpaid - kept) as Cents;
    kept -= unpaid - amount;
    return amount > 0 ? [{ id, name, amount }] : [];
  });
  const sum = add(...parts.map(({ amount }) => amount));
  const cards = subtract(sumOf(payouts), sumOf(paidOut));
  const isFee = isUsualFee(sum, add(cards, sum));
  return !isFee && isLikelySentBack(sum, toCents(collected)) ? { sum, parts } : undefined;
}

const closingsBeside = `
  JOIN document statement ON statement.doc_date BETWEEN changed.month AND changed.month + 100
    AND ${isOfCountedDebits("statement")}
  CROSS JOIN LATERAL jsonb_array_elements_text(${holdersOf("statement")}) AS counting
  JOIN document told ON told.id = counting
  JOIN document ON document.third_party_id = told.third_party_id AND document.nature = told.nature
    AND ${isOfMonth("document", "statement")}`;

const isToldTwice = (change: RowChange) =>
  "sales_told_twice" in Object(Object(Object(rowOf(change).metadata).answers));

/** Whichever comes last: a closing, the collector's statement, or what the bank shows. */
export const sentBackTies: TiesOf = (changed) => [
  [
    [
      ...changed.telling("document", "amount", "doc_date", "stage", "third_party_id").ids,
      ...changed.telling("document", "metadata").where(isToldTwice).ids,
    ],
    `SELECT document.id FROM (
       SELECT DISTINCT date_trunc('month', doc_date - 35)::date AS month FROM document
       WHERE id = ANY ($) AND nature = 'FACTURE_CLIENT') AS changed ${closingsBeside}`,
  ],
  [
    [...changed.in("bank_transaction").ids, ...changed.in("reconciliation_group").values("txn_id")],
    `SELECT document.id FROM (
       SELECT DISTINCT date_trunc('month', value_date - 35)::date AS month FROM bank_transaction
       WHERE id = ANY ($)) AS changed ${closingsBeside}`,
  ],
];

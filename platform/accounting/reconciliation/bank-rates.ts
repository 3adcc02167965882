import type { Reader, Transaction } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { remember, subjectOf } from "../pieces/answers";
import type { ForeignAmount, InvoiceFacts, Piece } from "../pieces/facts";
import { isTransfer, namedBy, tellsSum } from "../records/bank-texts";
import { type Day, daysBetween } from "../records/days";
import { abs, toCents } from "../records/money";

interface Paid {
  readonly label: string;
  readonly amount: number;
  readonly day: Day;
}

/** In days: what names the same sum later is the next month's subscription. */
const feeFollows = 5;

/**
 * Euros for one unit of foreign money, as the bank took the same sum, the nearest day first. Its own fee may name that sum
 * too.
 */
async function findRate(tx: Reader, { facts, read }: Piece): Promise<number | undefined> {
  if (facts.kind !== "invoice" || !facts.foreign || facts.foreign.rate || !facts.date) return;
  // A deposit that was paid before belongs to the invoice, but not to this payment.
  const { total, currency } = (read.kind === "invoice" && read.foreign) || facts.foreign;
  if (total === 0) return;
  const movements = await tx.all<Paid>(
    `SELECT txn.label, txn.amount, value_date AS day FROM bank_transaction txn
     WHERE value_date BETWEEN $1::date - 10 AND $1::date + 45 AND strpos(upper(txn.label), $2) > 0
     ORDER BY abs(value_date - $1::date), txn.id`,
    [facts.date, currency],
  );
  const told = movements.filter(({ label }) => tellsSum(label, total, currency));
  const [nearest] = told;
  if (!nearest) return rateOfCard(tx, facts, { total, currency });
  const [paid = nearest] = told
    .filter(({ day }) => Math.abs(daysBetween(nearest.day, day)) <= feeFollows)
    .toSorted((one, other) => Math.abs(other.amount) - Math.abs(one.amount));
  return Number((abs(toCents(paid.amount)) / total).toFixed(6));
}

/** In days: a card is charged on the bill's day or soon after. */
const charged = { before: 2, after: 6 };
/** Rates of some months; another sum makes another one. */
const USUAL_CHANGE = 0.06;

/**
 * Some banks print no foreign sum. What a card paid to the bill's party makes a rate all the same: it is believed where it
 * is near the last one that the books know of this currency.
 */
async function rateOfCard(
  tx: Reader,
  { side, sender, date }: InvoiceFacts,
  { total, currency }: Pick<ForeignAmount, "total" | "currency">,
): Promise<number | undefined> {
  if (side !== "purchase" || !sender?.name) return undefined;
  const last = await tx.first<{ rate: number }>(
    `SELECT booking_rate::float8 AS rate FROM document
     WHERE original_currency = $1 AND booking_rate > 0 AND abs(doc_date - $2::date) < 200
     ORDER BY abs(doc_date - $2::date), id LIMIT 1`,
    [currency, date],
  );
  if (!last) return undefined;
  const movements = await tx.all<Paid>(
    `SELECT label, amount, value_date AS day FROM bank_transaction txn
     WHERE amount < 0 AND value_date BETWEEN $1::date - $2::int AND $1::date + $3::int
       AND NOT EXISTS (SELECT FROM reconciliation_group WHERE txn_id = txn.id)
     ORDER BY abs(value_date - $1::date), id`,
    [date, charged.before, charged.after],
  );
  const rates = movements
    .filter(({ label }) => !isTransfer(label) && namedBy(label, { thirdParty: sender.name }))
    .map(({ amount }) => abs(toCents(amount)) / total)
    .filter((rate) => Math.abs(rate / last.rate - 1) <= USUAL_CHANGE);
  return rates[0] && Number(rates[0].toFixed(6));
}

/**
 * Few papers in dollars tell what these cost in euros, but banks print beside it what a card paid abroad. A rate
 * that somebody types takes the place of theirs.
 */
export async function takeBankRate(tx: Transaction, piece: Piece): Promise<boolean> {
  const booking_rate = await findRate(tx, piece);
  if (!booking_rate) return false;
  await remember(tx, piece.id, "bank_rate", {
    answer: "bank_statement",
    about: subjectOf("bank_rate", piece.read),
    data: { booking_rate },
  });
  return true;
}

/** A statement may come after the papers that it tells the rate of, and so may the first rate of their currency. */
export const bankRateTies: TiesOf = (changed) => [
  [
    [
      ...changed.telling("bank_transaction", "label", "amount", "value_date").ids,
      ...changed.telling("document", "booking_rate").values("original_currency"),
    ],
    `SELECT id FROM document WHERE ${inWork} AND original_currency IS NOT NULL AND booking_rate IS NULL
       AND cardinality($::text[]) > 0`,
  ],
];

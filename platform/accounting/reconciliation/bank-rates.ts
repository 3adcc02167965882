import type { Reader, Transaction } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { remember, subjectOf } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { tellsSum } from "../records/bank-texts";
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
  if (!nearest) return;
  const [paid = nearest] = told
    .filter(({ day }) => Math.abs(daysBetween(nearest.day, day)) <= feeFollows)
    .toSorted((one, other) => Math.abs(other.amount) - Math.abs(one.amount));
  return Number((abs(toCents(paid.amount)) / total).toFixed(6));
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

/** A statement may come after the papers that it tells the rate of. */
export const bankRateTies: TiesOf = (changed) => [
  [
    changed.telling("bank_transaction", "label", "amount", "value_date").values("label"),
    `SELECT id FROM document WHERE ${inWork} AND original_currency IS NOT NULL AND booking_rate IS NULL
       AND EXISTS (SELECT FROM unnest($::text[]) AS label WHERE strpos(upper(label), original_currency) > 0)`,
  ],
];

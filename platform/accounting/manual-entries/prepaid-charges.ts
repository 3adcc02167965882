import { accountingDays, addDays, addMonths, type Day, daysBetween, later } from "../records/days";
import { add, type Cents, share, toCents } from "../records/money";

/** A bill that says for how long it was paid. */
export interface TimedBill {
  readonly exercise_id: string;
  /** Dated after the exercise that it was for. */
  readonly is_late: boolean;
  readonly name: string;
  /** Euros with VAT, and how much of them each time costs. */
  readonly amount: number;
  readonly each: number | null;
  readonly frequency: string | null;
  readonly first: Day;
  readonly last: Day | null;
  /** Debits less credits in euros. */
  readonly charges: readonly { readonly account: string; readonly amount: number }[];
}

const monthsOf: Readonly<Record<string, number>> = {
  mensuelle: 1,
  trimestrielle: 3,
  semestrielle: 6,
  annuelle: 12,
};

/** A contract may run for years, and its bill pays one of them. */
function paidUntil({ first, last, frequency, amount, each }: TimedBill): Day | undefined {
  if (frequency === "ponctuelle" && last) return last;
  const months = monthsOf[frequency ?? ""];
  if (!months && !last) return undefined;
  // Insurance is billed for the year also where it is paid month by month.
  const times = months && each ? Math.max(Math.round(amount / each), 1) : 1;
  const paid = addDays(addMonths(first, Math.min((months ?? 12) * times, 12)), -1);
  return last && last < paid ? last : paid;
}

/** Days after an exercise within which its bills come. */
export const latestBill = 92;

/** What of a later bill belongs to the time until a day, by account. */
export function billedAfter(end: Day, bill: TimedBill) {
  const until = paidUntil(bill);
  // Some tell since when their contract runs.
  if (!until || until < bill.first || until < addDays(end, -31)) return undefined;
  return partOf(bill, [bill.first, until], [bill.first, until < end ? until : end]);
}

/** What of a bill belongs to the time after a day, by account: a year has twelve months of 30 days. */
export function prepaidAfter(end: Day, bill: TimedBill) {
  const until = paidUntil(bill);
  if (!until || until <= end || until < bill.first) return undefined;
  const whole = accountingDays(bill.first, until);
  // What is billed each month costs the year twelve of them in any case; a training of January is none of these.
  if (whole <= 31 && bill.frequency !== "ponctuelle") return undefined;
  return {
    until,
    ...partOf(bill, [bill.first, until], [later(bill.first, addDays(end, 1)), until]),
  };
}

type Span = readonly [first: Day, last: Day];

function partOf({ charges }: TimedBill, whole: Span, part: Span) {
  // Four days over the turn of the year are three of such months.
  const count =
    accountingDays(...whole) < 30
      ? ([first, last]: Span) => daysBetween(first, last) + 1
      : (span: Span) => accountingDays(...span);
  const percent = (100 * count(part)) / count(whole);
  const parts = charges.map(({ account, amount }) => ({
    account,
    amount: share(toCents(amount), percent),
  }));
  return { parts, amount: add(...parts.map(({ amount }) => amount)) as Cents };
}

/*
 * Gathers card sales into lots of a fixed number of days and makes one bank movement of each lot.
 * Sales of papers older than the books are kept apart, because no paper here can be named for
 * them. Fees are either held back from the lot or left out for a separate bill.
 */
import { addDays, type Day, daysBetween } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { cent, due, type Scene, takingsOfBefore } from "./papers";
import type { Kind, Movement, Paper, Part } from "./told";

export interface Sale {
  readonly paper: Paper;
  readonly day: Day;
  readonly amount: number;
}

export const sumOf = (all: readonly { readonly amount: number }[]) =>
  cent(all.reduce((sum, { amount }) => sum + amount, 0));

interface Rhythm {
  readonly name: string;
  /** Paid out at once. */
  readonly days: number;
  /** Its first lot begins so many days before all that is told. */
  readonly ahead?: number;
  /** Until it is on the account. */
  readonly delay: number;
  /** Kept of each sale; else it is billed. */
  readonly keeps: boolean;
}

/** What a card service sends, which was partly sold before the books begin. */
export function payouts(
  { company, months, chance }: Scene,
  kind: Kind,
  { name, days, delay, keeps, ahead = 0 }: Rhythm,
  sales: readonly Sale[],
): readonly Movement[] {
  const isNew = company.balances === "none yet";
  const [begun] = company.months;
  const isFormer = ({ paper }: Sale) => paper.day < begun;
  const start = addDays(months[0], -ahead);
  // With lots of 7 days, a sale 8 days after the start falls into lot 1, whose last day is 13 days
  // after the start; the delay is added to that.
  const lotOf = ({ day }: Sale) => Math.floor(daysBetween(start, day) / days);
  const lots = groupBy(isNew ? sales.filter((one) => !isFormer(one)) : sales, lotOf);
  return [...lots].map(([lot, own]): Movement => {
    const day = addDays(start, days * (lot + 1) - 1 + delay);
    const now = groupBy(
      own.filter((one) => !isFormer(one)),
      ({ paper }) => paper,
    );
    const pays = [...now].map(([paper, parts]): Part => ({ paper, amount: sumOf(parts) }));
    // Two sales of 100 together cost 1.40 + 0.50 = 1.90, so 98.10 arrives.
    const fee = keeps ? cent(sumOf(own) * 0.014 + own.length * 0.25) : 0;
    const amount = cent(sumOf(own) - fee);
    const label = company.bank.received({ day, name, chance });
    const is = takingsOfBefore(company);
    if (pays.length === 0) return due("Debts of before", day, label, amount, is);
    // Parts are gross, so pays plus former less fee gives the amount received.
    const former = cent(sumOf(own) - sumOf(pays));
    const before = former > 0 && { before: { is, amount: former } };
    const purpose = { pays, ...(fee > 0 && { fee }), ...before };
    return { kind: before ? "A first week's cards" : kind, day, label, amount, purpose };
  });
}

/**
 * A paper paid in several sales is listed once, compared by identity.
 */
export const papersOf = (sales: readonly Sale[]) => [...new Set(sales.map(({ paper }) => paper))];

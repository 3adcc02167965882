import type { CommitmentRecord, Instalment } from "./commitments";
import { addMonths, type Day, daysBetween } from "./days";

export type DueInstalment = Pick<Instalment, "due_date" | "amount">;

export type CommitmentTerms = Pick<
  CommitmentRecord,
  "start_date" | "end_date" | "frequency" | "period_amount"
>;

const steps = { MONTHLY: 1, QUARTERLY: 3, SEMIANNUAL: 6, ANNUAL: 12 } as const;
const mostInstalments = 360;

/** Regular instalments from the first day to the last; over one year when no end is known. */
export function regularInstalments(terms: CommitmentTerms): DueInstalment[] {
  const { start_date, end_date, frequency, period_amount: amount } = terms;
  if (!frequency || !amount) return [];
  if (frequency === "ONE_TIME") return [{ due_date: start_date, amount }];
  const end = end_date ?? addMonths(start_date, 12);
  const instalments: DueInstalment[] = [];
  // Counted from the start, so that a 31st comes back after a shorter month.
  for (let count = 0; count < mostInstalments; count += 1) {
    const due_date = addMonths(start_date, count * steps[frequency]);
    if (due_date > end) break;
    instalments.push({ due_date, amount });
  }
  return instalments;
}

/** A contract whose day is put right moves each instalment by less than that. */
const MOST_DAYS_MOVED = 15;

/**
 * The wanted instalments without those that were paid already, each of which counts once: for its own day,
 * else for the nearest one that nothing else was paid for.
 */
export function stillDue(
  wanted: readonly DueInstalment[],
  paid: readonly DueInstalment[],
): DueInstalment[] {
  const due = [...wanted];
  const settle = (day: Day, most: number): boolean => {
    const distances = due.map(({ due_date }) => Math.abs(daysBetween(day, due_date)));
    const nearest = Math.min(...distances);
    if (nearest > most) return false;
    due.splice(distances.indexOf(nearest), 1);
    return true;
  };
  const moved = paid.filter(({ due_date }) => !settle(due_date, 0));
  for (const { due_date } of moved) settle(due_date, MOST_DAYS_MOVED);
  return due;
}

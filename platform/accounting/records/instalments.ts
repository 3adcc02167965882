import type { CommitmentRecord, Instalment } from "./commitments";
import { addMonths } from "./days";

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

/** The wanted instalments without those that were paid already, each of which counts once. */
export function stillDue(
  wanted: readonly DueInstalment[],
  paid: readonly DueInstalment[],
): DueInstalment[] {
  const settled = paid.map(({ due_date }) => due_date);
  return wanted.filter(({ due_date }) => {
    const place = settled.indexOf(due_date);
    if (place >= 0) settled.splice(place, 1);
    return place < 0;
  });
}

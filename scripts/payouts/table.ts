/*
 * Lays out measured scores as a text table, one row for each kind of payer that occurred, then the
 * total, then the groups of businesses. Each column is a function from a Score to its cell, so
 * tableOf only gathers the rows and applies them.
 */
import { inColumns } from "../lib/columns";
import { type Measured, measure, type Score } from "./measure";
import { kinds } from "./payers";

export { measure };

/**
 * Blank where there is nothing to divide by, instead of NaN; 7 of 8 gives 88.
 */
const percent = (part: number, whole: number) =>
  whole > 0 ? `${Math.round((100 * part) / whole)}` : "";
const euros = (cents: number) => `${Math.round(cents / 100)}`;

/**
 * Headings and cells both follow the order of these keys, so a new column needs just an entry
 * here.
 */
const columns: Readonly<Record<string, (score: Score) => string>> = {
  payouts: ({ payouts }) => `${payouts}`,
  "right %": ({ right, payouts }) => percent(right, payouts),
  "wrong %": ({ wrong, payouts }) => percent(wrong, payouts),
  "asked %": ({ asked, payouts }) => percent(asked, payouts),
  "money %": ({ placed, paid }) => percent(placed, paid),
  "open %": ({ open, closings }) => percent(open, closings),
  "unpaid %": ({ unpaid, closings }) => percent(unpaid, closings),
  "fees €": ({ kept }) => euros(kept),
  "untold €": ({ untold }) => euros(untold),
  "invented €": ({ invented }) => euros(invented),
};

/** A line for each kind of payer, and for each kind of business. */
export function tableOf({ payers, all, groups }: Measured): string {
  const rows: readonly [string, Score][] = [
    ...kinds.flatMap(({ name }): [string, Score][] => {
      // A kind that was never drawn has no score and gets no row.
      const score = payers.get(name);
      return score ? [[name, score]] : [];
    }),
    ["all", all],
    ...[...groups].toSorted(),
  ];
  return inColumns(
    Object.keys(columns),
    rows.map(([name, score]) => [name, Object.values(columns).map((cell) => cell(score))]),
  );
}

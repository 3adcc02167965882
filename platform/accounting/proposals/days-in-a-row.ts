import { groupBy } from "../records/group";
import type { LikelyPiece } from "./likely-piece";
import { byDate } from "./proposal";
import { summingUpTo, sumOf } from "./summing-up";

/** More credit notes come to any sum by chance. */
const MOST_BACK = 4;

/**
 * Wholesalers bill each delivery, and debit ten days or half a month of them at once, less credit notes of any day: all
 * invoices of some days in a row. Each debit goes on where the last one ended, so that the oldest are the likeliest.
 */
export function ofDaysInARow(
  pieces: readonly LikelyPiece[],
  cents: number,
  sign: number,
): readonly LikelyPiece[] | undefined {
  const written = pieces
    .filter(({ isBefore, is_foreign }) => isBefore && !is_foreign)
    .toSorted(byDate);
  const back = written.filter(({ isAlong }) => !isAlong).slice(-MOST_BACK);
  const billed = written.filter(({ isAlong }) => isAlong);
  const days = [...groupBy(billed, ({ date }) => date).values()];
  for (const first of days.keys()) {
    const run: LikelyPiece[] = [];
    for (const day of days.slice(first)) {
      run.push(...day);
      const rest = cents - sumOf(run, sign);
      const takenOff = rest > 0 ? undefined : summingUpTo(back, rest, sign);
      if (takenOff && run.length > 1) return [...run, ...takenOff];
      if (rest < sumOf(back, sign)) break;
    }
  }
  return undefined;
}

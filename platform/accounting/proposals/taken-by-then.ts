import { isOfService, isOfTerminal, saysOrder } from "../records/bank-texts";
import { addDays, type Day, daysBetween, endOfMonth } from "../records/days";
import { isOfTill } from "../records/settling";
import { meansBy } from "../records/takings";
import { dayIn, signsOfTill } from "../records/till-reports";
import { isFormerDebt } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";

const found = new WeakMap<Likely, readonly LikelyPiece[]>();

/** Closings that may count this money, by the day on which it was taken: each one that has its sum asks for them. */
export function takenByThen(likely: Likely): readonly LikelyPiece[] {
  const taken = found.get(likely) ?? findTaken(likely);
  found.set(likely, taken);
  return taken;
}

function findTaken(all: Likely): readonly LikelyPiece[] {
  const { movement, payer } = all;
  // Who paid out sales of these books has paid those of before.
  const closings = all.closings.filter((one) => !payer.last_closing || !isFormerDebt(one));
  const likely = { ...all, closings };
  const { label, operation_date: date } = movement;
  if (!date) return closings;
  // No cheque is paid in before it was taken: the week or month that still runs is the last one that may count it.
  if (meansBy(label, payer) === "cheque") return firstSince(addDays(date, 1), likely);
  // Who orders pays at once: no closing of before counts it.
  if (saysOrder(label) && !isOfService(label)) {
    return firstSince(addDays(date, 1), likely).filter((one) => (one.date ?? "") >= date);
  }
  const day = isOfTerminal(label) && dayIn(label, date);
  return day ? countingDay(day, likely) : closings;
}

/** Of a platform's report nobody knows when the till's own one is written. */
export const isOfSameTill = (one: Pick<LikelyPiece, "says">, other: Pick<LikelyPiece, "says">) => {
  const [signs, others] = [signsOfTill(one.says), signsOfTill(other.says)];
  return signs.length > 0 ? signs.some((sign) => others.includes(sign)) : others.length === 0;
};

/** None behind the first one that was written since. */
function firstSince(day: Day, { pieces, closings }: Likely): readonly LikelyPiece[] {
  const since = pieces.filter((one) => isOfTill(one.party) && (one.date ?? "") >= day);
  return closings.filter(
    (one) =>
      !since.some((other) => (other.date ?? "") < (one.date ?? "") && isOfSameTill(one, other)),
  );
}

/** In days: who closes more often than each week may count two days at once. */
const SELDOM = 5;

/**
 * "REMISE CB DU 13/03": the next closing counts that day, unless it comes later than any other one after the closing
 * before it. Then its own is missing.
 */
function countingDay(day: Day, likely: Likely): readonly LikelyPiece[] {
  const isCounted = (one: LikelyPiece) => {
    const rhythm = rhythmOf(one, likely);
    return rhythm < SELDOM || daysBetween(day, one.date ?? day) < rhythm;
  };
  const first = firstSince(day, likely);
  return likely.closings.filter(
    (one) => rhythmOf(one, likely) < SELDOM || (first.includes(one) && isCounted(one)),
  );
}

/** Of those above, one that surely counts the day told by a terminal: what it lacks stands in no other closing. */
export function countsItsDay(one: LikelyPiece, likely: Likely): boolean {
  const { label, operation_date: date } = likely.movement;
  const day = isOfTerminal(label) && date ? dayIn(label, date) : undefined;
  return day !== undefined && (one.date === day || rhythmOf(one, likely) >= SELDOM);
}

const rhythmOf = (one: LikelyPiece, { pieces }: Likely) =>
  longestUsual(
    pieces
      .filter((other) => isOfTill(other.party) && isOfSameTill(one, other))
      .flatMap(({ date }) => date ?? []),
  );

/** In days from one closing to the next, where none is missing between them. */
function longestUsual(days: readonly Day[]): number {
  const all = [...new Set(days)].toSorted();
  // Who closes each week may do so once more as a month ends.
  const usual = all.filter((day) => day !== endOfMonth(day));
  const regular = usual.length > 1 ? usual : all;
  const gaps = regular.slice(1).map((day, index) => daysBetween(regular[index] ?? day, day));
  const least = Math.min(...gaps);
  const longest = Math.max(...gaps.filter((gap) => gap < 1.5 * least));
  if (gaps.length === 0) return Infinity;
  // Months differ by up to three days.
  return longest < 28 ? longest : longest + 3;
}

import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import { closedPeriod, isFiled, isInClosedExercise, ofDay, refuseClosed } from "../periods/locks";
import type { Day } from "../records/days";
import { bearsVat, type Entry } from "./rules/entry";

/** The exercise of an entry; refuses days without one and closed periods. */
export async function exerciseFor(tx: Reader, { date, lines }: Entry): Promise<string> {
  const found = await exerciseOf(tx, date);
  if (!found) throw new Refusal("Aucun exercice ne contient la date de cette écriture.");
  if (found.locked) await refuseClosed(tx, date, bearsVat(lines));
  return found.id;
}

const exerciseOf = ofDay("exercise", (tx, date) =>
  tx.first<{ id: string; locked: boolean }>(
    `SELECT id, EXISTS (SELECT 1 FROM period closed WHERE closed.stage = 'closed'
       AND $1 BETWEEN closed.start_date AND closed.end_date) AS locked
     FROM period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date`,
    [date],
  ),
);

/** Moves an entry out of a closed period: what is learnt later is booked later. */
export async function onOpenDay(tx: Reader, entry: Entry, later?: Day | null): Promise<Entry> {
  const isLate =
    (await closedPeriod(tx, entry.date, bearsVat(entry.lines))) ||
    (await isInClosedExercise(tx, entry.date));
  if (!isLate) return entry;
  const today = await tx.first<{ day: Day }>("SELECT current_date AS day");
  return { ...entry, date: later ?? today?.day ?? entry.date };
}

/**
 * The day of what takes back or corrects an entry. One of a month that isn't declared, or of an earlier year
 * that is still open, is better corrected on its own day: else that month or year would go on counting it.
 */
export const dayWithinReach = ofDay(
  "within reach",
  async (tx, day, hasVat: boolean, later: Day): Promise<Day> => {
    // What stands in a coming month or year is taken back there.
    if (day >= later) return day;
    if (await closedPeriod(tx, day, hasVat)) return later;
    if (!hasVat) return day;
    const declared = await tx.first(
      `SELECT 1 FROM period exercise
     JOIN period vat ON vat.type = 'TVA' AND $1 BETWEEN vat.start_date AND vat.end_date
       AND ${isFiled("vat.id")}
     WHERE exercise.type = 'EXERCICE' AND $1 BETWEEN exercise.start_date AND exercise.end_date
       AND $2 <= exercise.end_date LIMIT 1`,
      [day, later],
    );
    return declared ? later : day;
  },
);

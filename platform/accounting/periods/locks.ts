import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import { type Day, formatDay } from "../records/days";

/**
 * The closed period that locks a day. A closed exercise locks everything, a closed VAT period what
 * bears VAT; the periods of corporate tax lock no piece.
 */
export function closedPeriod(
  tx: Reader,
  day: Day,
  hasVat: boolean,
): Promise<{ label: string } | undefined> {
  return tx.first(
    `SELECT metadata->>'label' AS label FROM period
     WHERE stage = 'closed' AND $1 BETWEEN start_date AND end_date
       AND (type = 'EXERCICE' OR (type = 'TVA' AND $2))
     ORDER BY type LIMIT 1`,
    [day, hasVat],
  );
}

/**
 * First day on which VAT of a closed period can still be deducted without opening it again: the law
 * lets a buyer make up for it in a later return, also in that of the next year. None once the exercise of
 * the purchase is closed itself.
 */
export function laterDeduction(
  tx: Reader,
  day: Day,
): Promise<{ readonly day: Day; readonly in_same_year: boolean } | undefined> {
  return tx.first(
    `SELECT vat.start_date AS day, vat.start_date <= exercise.end_date AS in_same_year
     FROM period vat JOIN period exercise ON exercise.type = 'EXERCICE' AND exercise.stage = 'open'
       AND $1 BETWEEN exercise.start_date AND exercise.end_date
     WHERE vat.type = 'TVA' AND vat.stage = 'open' AND vat.start_date > $1
       AND vat.start_date <= current_date AND NOT EXISTS (
         SELECT 1 FROM period closed WHERE closed.type = 'EXERCICE' AND closed.stage = 'closed'
           AND vat.start_date BETWEEN closed.start_date AND closed.end_date)
     ORDER BY day LIMIT 1`,
    [day],
  );
}

export async function refuseClosed(tx: Reader, day: Day, hasVat: boolean): Promise<void> {
  const closed = await closedPeriod(tx, day, hasVat);
  if (!closed) return;
  throw new Refusal(
    `La date du ${formatDay(day)} appartient à une période clôturée (${closed.label}). Choisissez une date ouverte ou rouvrez la période.`,
  );
}

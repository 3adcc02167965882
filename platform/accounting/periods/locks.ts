import type { Reader } from "../core/database";
import { type Day, formatDay } from "../core/days";
import { Refusal } from "../core/refusal";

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

export async function refuseClosed(tx: Reader, day: Day, hasVat: boolean): Promise<void> {
  const closed = await closedPeriod(tx, day, hasVat);
  if (!closed) return;
  throw new Refusal(
    `La date du ${formatDay(day)} appartient à une période clôturée (${closed.label}). Choisissez une date ouverte ou rouvrez la période.`,
  );
}

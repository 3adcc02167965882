import type { Reader } from "../core/database";
import { type Day, formatDay } from "../core/days";
import { Refusal } from "../core/refusal";

/**
 * Refuses work dated in a closed period. A closed exercise locks everything, a closed VAT period
 * what bears VAT; the periods of corporate tax lock no piece.
 */
export async function refuseClosed(tx: Reader, day: Day, hasVat: boolean): Promise<void> {
  const closed = await tx.first<{ label: string }>(
    `SELECT metadata->>'label' AS label FROM period
     WHERE stage = 'closed' AND $1 BETWEEN start_date AND end_date
       AND (type = 'EXERCICE' OR (type = 'TVA' AND $2))
     ORDER BY type LIMIT 1`,
    [day, hasVat],
  );
  if (!closed) return;
  throw new Refusal(
    `La date du ${formatDay(day)} appartient à une période clôturée (${closed.label}). Choisissez une date ouverte ou rouvrez la période.`,
  );
}

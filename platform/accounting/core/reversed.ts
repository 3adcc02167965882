import type { Day } from "../records/days";
import type { Reader } from "./database";

/** Condition in SQL: an approved entry took back the one with this id. `standing_entries()` are those that count. */
export function isReversed(id: string): string {
  // The last condition follows from the first: it spares PostgreSQL all entries but these few.
  return `EXISTS (SELECT 1 FROM journal_entry_header reversal
    WHERE reversal.reversal_of_header_id = ${id} AND reversal.decision = 'APPROVED'
      AND reversal.reversal_of_header_id IS NOT NULL)`;
}

/** The same for one whose reversal nobody has approved yet. */
export const isLeaving = (id: string) => `EXISTS (SELECT 1 FROM journal_entry_header reversal
  WHERE reversal.reversal_of_header_id = ${id} AND reversal.decision = 'PENDING')`;

/** In SQL: somebody took this piece back himself. What an answer or a setting changes is booked anew at once. */
export const wasTakenBack = (piece: string) => `EXISTS (
  SELECT FROM document_link link JOIN document back ON back.id = link.child_id
  WHERE link.parent_id = ${piece}.id AND link.kind = 'REVERSAL' AND NOT back.metadata ? 'again')`;

export const reversalWaits =
  "La contrepassation de cette pièce attend d’être validée\u00a0: validez-la d’abord.";

/** For the agent. Any correction books what was taken back, also one that changes nothing. */
export const wayBack =
  "Comptabilise la pièce à nouveau\u00a0: entity_action PATCH de son source_file, avec un extract_json vide.";

/**
 * The day of what takes the place of these entries. Where they were taken back in a later month, it belongs
 * there too: the month itself, its return and maybe its closed year still count the first one. What was
 * booked in a wrong year comes into its own.
 */
export async function dayOfReplacement(
  tx: Reader,
  day: Day,
  replaced: readonly string[],
): Promise<Day> {
  return replaced.length === 0 ? day : dayBeside(tx, day, "header.id = ANY ($2)", replaced);
}

/** The same for entries that a condition in SQL tells; only reversed ones matter. */
export async function dayBeside(
  tx: Reader,
  day: Day,
  which: string,
  value: string | readonly string[],
): Promise<Day> {
  const later = await tx.first<{ day: Day }>(
    `SELECT greatest($1, max(reversal.entry_date)) AS day
     FROM journal_entry_header header JOIN period ON period.id = header.exercise_id
     JOIN journal_entry_header reversal ON reversal.reversal_of_header_id = header.id
       AND reversal.decision = 'APPROVED'
     WHERE ${which}
       AND date_trunc('month', reversal.entry_date) > date_trunc('month', header.entry_date)
     HAVING bool_or($1 BETWEEN start_date AND end_date)`,
    [day, value],
  );
  return later?.day ?? day;
}

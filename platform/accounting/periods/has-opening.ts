import type { Transaction } from "../core/database";
import { isReversed } from "../core/reversed";
import type { Day } from "../records/days";

/**
 * Whether the exercise that starts on a day has opening balances, but for those of one piece.
 * Those that wait for approval count: other programs part them in other lines than ours.
 * So do those that a question still keeps from being written; the owner's no to them holds.
 */
export async function hasOpening(tx: Transaction, start: Day, except?: string): Promise<boolean> {
  const there = await tx.first<{ found: boolean }>(
    `SELECT EXISTS (
       SELECT 1 FROM journal_entry_header header JOIN period ON period.id = exercise_id
       WHERE start_date = $1 AND journal_code = 'AN' AND decision <> 'REJECTED'
         AND (source_doc_id = $2) IS NOT TRUE
         AND NOT ${isReversed("header.id")})
     OR EXISTS (
       SELECT 1 FROM document
       WHERE nature = 'OPENING_BALANCES' AND counts(document)
         AND (id = $2) IS NOT TRUE
         AND $1 = coalesce((SELECT start_date FROM period
           WHERE type = 'EXERCICE' AND doc_date BETWEEN start_date AND end_date), doc_date)
         AND NOT EXISTS (SELECT 1 FROM journal_entry_header
           WHERE source_doc_id = document.id AND decision = 'REJECTED')) AS found`,
    [start, except],
  );
  return there?.found ?? false;
}

/** Condition in SQL: an approved entry took back the one with this id. */
export function isReversed(id: string): string {
  // The last condition follows from the first: it spares PostgreSQL all entries but these few.
  return `EXISTS (SELECT 1 FROM journal_entry_header reversal
    WHERE reversal.reversal_of_header_id = ${id} AND reversal.decision = 'APPROVED'
      AND reversal.reversal_of_header_id IS NOT NULL)`;
}

/**
 * In SQL: the day on which the entry `header` was taken back in a later month than its own. What takes its
 * place belongs there too: the month itself, its return and maybe its closed year still count the first one.
 */
export const takenBackLater = `(SELECT max(reversal.entry_date) FROM journal_entry_header reversal
  WHERE reversal.reversal_of_header_id = header.id AND reversal.decision = 'APPROVED'
    AND reversal.reversal_of_header_id IS NOT NULL
    AND date_trunc('month', reversal.entry_date) > date_trunc('month', header.entry_date))`;

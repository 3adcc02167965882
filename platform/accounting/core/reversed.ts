/** Condition in SQL: an approved entry took back the one with this id. */
export function isReversed(id: string): string {
  // The last condition follows from the first: it spares PostgreSQL all entries but these few.
  return `EXISTS (SELECT 1 FROM journal_entry_header reversal
    WHERE reversal.reversal_of_header_id = ${id} AND reversal.decision = 'APPROVED'
      AND reversal.reversal_of_header_id IS NOT NULL)`;
}

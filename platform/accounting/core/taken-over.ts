/**
 * Condition in SQL: no piece made this entry but opening balances. Another program wrote it, or it opens an
 * exercise. The array lets an index find these few: large books are spared all others.
 */
export const isTakenOver = `(source_doc_id IS NULL
    OR source_doc_id = ANY (ARRAY(SELECT id FROM document WHERE nature = 'OPENING_BALANCES')))
  AND source_txn_id IS NULL`;

/** Condition in SQL: the opening balances, or another program's entries, hold this movement of the bank. */
export const isInFormerBooks = (txn: string) =>
  `(${txn}.header_id IS NULL
    AND ${txn}.value_date < (SELECT movements_begin()))`;

/*
 * Compares the entries of a file with those already in the books, so that an import adds only what
 * is new. Both sides are reduced to the same text key, built in SQL for stored entries and by
 * `keyOf` for the file's, and matched one against one. A separate count tells how many pending
 * entries resemble approved ones that have no source document or transaction.
 */
import type { Transaction } from "../core/database";
import { isReversed } from "../core/reversed";
import { toEuros } from "../records/money";
import type { FileEntry } from "./group-entries";
import type { FileExercise } from "./import-targets";
import type { FileLine } from "./read-entries";

/** The same entry comes back with another number, but on its day, in its journal, with its sums. */
export async function unknownEntries(
  tx: Transaction,
  entries: readonly FileEntry[],
  exercise: FileExercise,
): Promise<FileEntry[]> {
  // Must give the very text of `keyOf`, such as "VE|2025-01-31|120.00|411 120.00,44571 -20.00,706
  // -100.00": a change to order, decimals or separators on one side alone makes every stored entry
  // look new.
  const stored = await tx.all<{ key: string }>(
    `SELECT concat_ws('|', journal_code, entry_date, total_debit::numeric(14,2),
       (SELECT string_agg(code || ' ' || (debit - credit)::numeric(14,2), ','
          ORDER BY code COLLATE "C", debit - credit)
        FROM journal_entry_line,
          -- Earlier imports left these as they came.
          LATERAL (SELECT CASE WHEN account_code = '4551' OR account_code ~ '^4[01]81'
            THEN left(account_code, 3) ELSE account_code END AS code) AS ours
        WHERE header_id = header.id)) AS key
     FROM journal_entry_header header WHERE exercise_id = $1 AND decision = 'APPROVED'
       -- Any other entry that was taken back was wrong, and stays so in the file.
       AND NOT (journal_code = 'AN' AND ${isReversed("header.id")})`,
    [exercise.id],
  );
  // Counts, not a set: of two equal sales in the file with one of them stored, the first is
  // dropped and the second kept.
  const left = new Map<string, number>();
  for (const { key } of stored) left.set(key, (left.get(key) ?? 0) + 1);
  return entries.filter((entry) => {
    const key = keyOf(entry.lines);
    const known = left.get(key) ?? 0;
    if (known > 0) left.set(key, known - 1);
    return known === 0;
  });
}

function keyOf(lines: readonly FileLine[]): string {
  const [first] = lines;
  const debit = lines.reduce((sum, { amount }) => sum + Math.max(amount, 0), 0) / 100;
  // Copied, since sorting works in place. Plain comparison of codes gives the order of COLLATE "C"
  // in the query.
  const accounts = [...lines]
    .sort((one, other) =>
      one.account === other.account
        ? one.amount - other.amount
        : one.account < other.account
          ? -1
          : 1,
    )
    .map(({ account, amount }) => `${account} ${toEuros(amount).toFixed(2)}`);
  return [first?.journal, first?.date, debit.toFixed(2), accounts.join(",")].join("|");
}

/** Pieces that were read here before the other program's books came are often in these too. */
export async function countWaitingTwins(tx: Transaction, { id }: FileExercise): Promise<number> {
  // Day and total are enough here, so this is a hint and no proof: three pending pieces of one day
  // and sum count as three beside a single approved entry.
  const found = await tx.first<{ count: number }>(
    `SELECT count(*)::int AS count FROM journal_entry_header waiting
     WHERE exercise_id = $1 AND decision = 'PENDING' AND (entry_date, total_debit) IN (
       SELECT entry_date, total_debit FROM journal_entry_header
       WHERE exercise_id = $1 AND decision = 'APPROVED'
         AND source_doc_id IS NULL AND source_txn_id IS NULL)`,
    [id],
  );
  return found?.count ?? 0;
}

/*
 * Reads journal entries with their lines, for display. Headers are fetched first, then the lines
 * of all of them in one query, and the two are joined in memory by header id. A second way in
 * starts from several pieces and gives only their lines, grouped by piece.
 */
import type { Reader } from "../core/database";
import { entryOrder } from "../entries/store";
import type { EntryLine } from "../records/entries";
import { groupBy } from "../records/group";

type StoredLine = EntryLine & { readonly header_id: string };
type WrittenLine = Pick<EntryLine, "account_code" | "label" | "debit" | "credit">;

/** The entries of a piece and, for a statement, those of its movements. */
export async function loadEntries(tx: Reader, documentId: string) {
  // An entry may belong to the piece itself or to a movement of the statement. UNION drops
  // duplicates, so one that is reached both ways is listed once.
  const headers = await tx.all<{ id: string; decision: string }>(
    `SELECT id, decision, source_txn_id, journal_code, label, entry_date, ecriture_num, total_debit,
       total_credit, piece_ref, reversal_of_header_id
     FROM journal_entry_header header
     WHERE id IN (
       SELECT id FROM journal_entry_header WHERE source_doc_id = $1
       UNION SELECT entry.id FROM journal_entry_header entry JOIN bank_transaction txn
         ON txn.id = source_txn_id WHERE document_id = $1)
     ORDER BY ${entryOrder}`,
    [documentId],
  );
  const lines = groupBy(
    await loadLines(
      tx,
      headers.map(({ id }) => id),
    ),
    (line) => line.header_id,
  );
  return headers.map((header) => ({
    // Pages take any word but these two as a rejection.
    header: { ...header, decision: header.decision === "PENDING" ? null : header.decision },
    lines: lines.get(header.id) ?? [],
  }));
}

/**
 * An unknown account code would drop its line, since that join is an inner one, whereas a line
 * without a third party is kept with a null name.
 */
function loadLines(tx: Reader, headerIds: readonly string[]): Promise<StoredLine[]> {
  return tx.all(
    `SELECT line.id, header_id, account_code, account.label AS account_label, line.label, debit,
       credit, third_party.name AS third_party_name
     FROM journal_entry_line line JOIN ref_account account ON account.code = account_code
     LEFT JOIN third_party ON third_party.id = third_party_id
     WHERE header_id = ANY ($1) ORDER BY header_id, line_no`,
    [headerIds],
  );
}

/** Lines of the entries that a generated piece stands for, by piece. */
export async function loadLinesOfPieces(tx: Reader, documentIds: readonly unknown[]) {
  // Account labels aren't read here, and the entries aren't filtered by decision: pending and
  // rejected ones count too.
  const lines = await tx.all<WrittenLine & { document_id: string }>(
    `SELECT source_doc_id AS document_id, account_code, line.label, debit, credit
     FROM journal_entry_line line JOIN journal_entry_header header ON header.id = header_id
     WHERE source_doc_id = ANY ($1) ORDER BY header_id, line_no`,
    [documentIds],
  );
  return groupBy(lines, (line) => line.document_id);
}

/*
 * Deletes a piece with what hangs on it: its entries, statement movements, reconciliations and, in
 * the end, its file. The refusals come before the deletions of this module, and the file comes
 * last because it may go only when no document uses it. Entries that mirror the piece are deleted
 * by the same function, and a file cut from another one can take that one with it.
 */
import type { Reader } from "../core/database";
import { moveFile, trashPath } from "../core/files";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { takeBackSales } from "../entries/depreciation-plan";
import { removeWithBill } from "../made-records/purchased-equipment";
import { refuseSettling } from "../periods/locks";
import { findPiece, refuseImportRecord, refuseLocked } from "../pieces/data";
import { refuseGap } from "../pieces/invoice-series";
import { deleteStatementMovements } from "../pieces/movements";
import { releasePiece } from "../reconciliation/groups";
import { type EntityKind, refuseUsed } from "./kind";

/** Pieces come in by import and change through their data; here they only go. */
export const document = { remove } satisfies EntityKind;

/**
 * Calls itself for the mirrors, so a mirror passes through the same refusals, and a refusal there
 * stops this removal too.
 */
async function remove(id: string, call: ChangeCall): Promise<void> {
  const { tx } = call;
  const piece = await findPiece(tx, id);
  // Kept from before the deletion, as the document row that names the file will be gone when the
  // file's turn comes.
  const { source_file_id } = piece;
  refuseImportRecord(piece);
  await refuseLocked(tx, id);
  await refuseTakenBack(tx, id);
  await refuseSettling(tx, [id]);
  await refuseGap(tx, id);
  await removeWithBill(tx, id);
  // Approved entry lines that settle this piece hold it back; lines still undecided don't.
  await refuseUsed(
    tx,
    `SELECT 'immobilisations' AS what, count(*)::int AS count FROM fixed_asset
       WHERE source_doc_id = $1
     UNION ALL SELECT 'rapprochements', count(*)::int FROM reconciliation_group
       WHERE $1 IN (clearing_doc_id, adjustment_doc_id)
     UNION ALL SELECT 'écritures', count(*)::int
       FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       WHERE settled_doc_id = $1 AND decision = 'APPROVED'`,
    id,
  );
  // The entry that would take this one back in the next year has nothing left to take back.
  const mirrors = await tx.all<{ id: string }>(
    "SELECT id FROM document WHERE metadata->>'type_od' = 'extourne' AND metadata->>'mirrors' = $1",
    [id],
  );
  for (const mirror of mirrors) await remove(mirror.id, call);
  await deleteStatementMovements(tx, id);
  // Approved entries were refused above, so what goes here was never approved.
  await tx.run("DELETE FROM journal_entry_header WHERE source_doc_id = $1", [id]);
  await releasePiece(call, id);
  await tx.run("DELETE FROM document WHERE id = $1", [id]);
  await takeBackSales(tx);
  // After the document row, since removeFile spares a file that a document still refers to.
  if (source_file_id) await removeFile(call, source_file_id);
}

/** What was approved once stays in the books with its reversal, and so does its piece. */
async function refuseTakenBack(tx: Reader, id: string): Promise<void> {
  // Looks at the entries of the piece itself and at those of the bank movements that came from it,
  // as a statement is booked through its movements.
  const entry = await tx.first(
    `SELECT 1 FROM journal_entry_header WHERE decision = 'APPROVED' AND (source_doc_id = $1
       OR source_txn_id IN (SELECT id FROM bank_transaction WHERE document_id = $1)) LIMIT 1`,
    [id],
  );
  if (!entry) return;
  throw new Refusal(
    "Cette pièce a été comptabilisée, puis contrepassée\u00a0: elle reste dans la comptabilité avec ses écritures.",
  );
}

async function removeFile(call: ChangeCall, id: string): Promise<void> {
  const { tx } = call;
  // No row comes back while a document uses the file or another file was cut from it. With a PDF
  // cut in two, deleting one part leaves the original in place for the other.
  const file = await tx.first<{ storage_url: string | null; parent_id: string | null }>(
    `SELECT storage_url, parent_id FROM source_file file WHERE id = $1
       AND NOT EXISTS (SELECT 1 FROM document WHERE source_file_id = file.id)
       AND NOT EXISTS (SELECT 1 FROM source_file part WHERE part.parent_id = file.id)`,
    [id],
  );
  if (!file) return;
  await tx.run("DELETE FROM source_file WHERE id = $1", [id]);
  const { storage_url } = file;
  // A location with "://" is no path in the folder, so there is no file to move. Others go to the
  // trash rather than being erased.
  if (storage_url && !storage_url.includes("://")) {
    await moveFile(call, storage_url, trashPath({ id, storage_url }));
  }
  // The original of the last segment goes with it, and may be imported again.
  if (file.parent_id) await removeFile(call, file.parent_id);
}

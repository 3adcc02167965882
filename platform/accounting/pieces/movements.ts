import type { Transaction } from "../core/database";
import { changedColumns, type RowChange } from "../core/recorded";
import { Refusal } from "../core/refusal";
import type { TiesOf } from "../core/ties";
import { removeExplanations } from "./settlements";

const approvedMovement =
  "Cette opération a une écriture validée\u00a0: elle ne peut plus être modifiée. Contrepassez-la d’abord.";

/** The page that corrects the operations of a statement looks for this code. */
export function approvedOperation(): Refusal {
  return new Refusal(approvedMovement, { error: "approved_entries_immutable" });
}

/** Removes movements with what was made of them; what was approved once, even reversed, stays. */
async function deleteMovements(tx: Transaction, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  const approved = await tx.first(
    "SELECT 1 FROM journal_entry_header WHERE source_txn_id = ANY ($1) AND decision = 'APPROVED'",
    [ids],
  );
  if (approved) throw new Refusal(approvedMovement);
  await releaseMovements(tx, ids);
  await tx.run("DELETE FROM bank_transaction WHERE id = ANY ($1)", [ids]);
}

async function releaseMovements(tx: Transaction, ids: readonly string[]): Promise<void> {
  await tx.run(
    "DELETE FROM journal_entry_header WHERE source_txn_id = ANY ($1) AND decision <> 'APPROVED'",
    [ids],
  );
  await removeExplanations(tx, ids);
}

/** Takes movements off their statement. One whose entries were taken back stays with these, and counts no more. */
export async function removeMovements(tx: Transaction, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  await releaseMovements(tx, ids);
  await tx.run(
    `DELETE FROM bank_transaction txn WHERE id = ANY ($1)
       AND NOT EXISTS (SELECT 1 FROM journal_entry_header WHERE source_txn_id = txn.id)`,
    [ids],
  );
  await tx.run(
    `UPDATE bank_transaction SET document_id = NULL, extract_index = NULL WHERE id = ANY ($1)`,
    [ids],
  );
}

export async function movementsOf(tx: Transaction, documentId: string): Promise<string[]> {
  const movements = await tx.all<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [documentId],
  );
  return movements.map(({ id }) => id);
}

export async function deleteStatementMovements(tx: Transaction, documentId: string) {
  await deleteMovements(tx, await movementsOf(tx, documentId));
}

/** Of a statement that is put aside, only movements that the books still name stay. */
export async function dropStatementMovements(tx: Transaction, documentId: string) {
  await releaseMovements(tx, await movementsOf(tx, documentId));
  await tx.run(
    `DELETE FROM bank_transaction txn WHERE document_id = $1
       AND NOT EXISTS (SELECT 1 FROM journal_entry_header WHERE source_txn_id = txn.id)`,
    [documentId],
  );
}

/** More than that a movement got its entry. */
export function changesMovement(change: RowChange): boolean {
  if (change.table !== "bank_transaction") return false;
  return (
    change.op !== "update" ||
    changedColumns(change.before, change.after).some((column) => column !== "header_id")
  );
}

/** In SQL, of ids of movements and of reconciliations: these movements, and those that are reconciled so. */
export const movementsTold = `(SELECT unnest($::text[]) UNION
  SELECT txn_id FROM reconciliation_group WHERE id = ANY ($))`;

export const movementTies: TiesOf = (changed) => [
  [
    changed.values("txn_id", "source_txn_id"),
    "SELECT document_id FROM bank_transaction WHERE id = ANY ($)",
  ],
  // A movement whose amount was corrected pays its pieces anew.
  [
    changed.where(changesMovement).ids,
    `SELECT doc_id FROM reconciliation_group recon JOIN reconciliation_item ON group_id = recon.id
     WHERE txn_id = ANY ($)`,
  ],
];

import type { Transaction } from "../core/database";

/** Removes movements with what was made of them and is not final. */
export async function deleteMovements(tx: Transaction, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  await tx.run(
    "DELETE FROM journal_entry_header WHERE source_txn_id = ANY ($1) AND decision <> 'APPROVED'",
    [ids],
  );
  // A transfer between own accounts has a group on each side.
  await tx.run("DELETE FROM reconciliation_group WHERE metadata->>'paired_txn_id' = ANY ($1)", [
    ids,
  ]);
  await tx.run("DELETE FROM bank_transaction WHERE id = ANY ($1)", [ids]);
}

export async function deleteStatementMovements(tx: Transaction, documentId: string) {
  const movements = await tx.all<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [documentId],
  );
  await deleteMovements(
    tx,
    movements.map(({ id }) => id),
  );
}

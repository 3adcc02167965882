import type { Transaction } from "../core/database";
import { Refusal } from "../core/refusal";

/** Removes movements with what was made of them; what was approved once, even reversed, stays. */
export async function deleteMovements(tx: Transaction, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  const approved = await tx.first(
    "SELECT 1 FROM journal_entry_header WHERE source_txn_id = ANY ($1) AND decision = 'APPROVED'",
    [ids],
  );
  if (approved) throw approvedMovement();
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

export function approvedMovement(): Refusal {
  return new Refusal(
    "Cette opération a une écriture approuvée\u00a0: elle ne peut plus être modifiée. Contrepassez-la d’abord.",
    { error: "approved_entries_immutable" },
  );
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

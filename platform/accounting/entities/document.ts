import { moveFile, trashPath } from "../core/files";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { findPiece, refuseLocked } from "../pieces/data";
import { deleteStatementMovements } from "../pieces/movements";
import { type EntityKind, refuseUsed } from "./kind";

/** Pieces come in by import and change through their data; here they only go. */
export const document: EntityKind = { remove };

async function remove(id: string, call: ChangeCall): Promise<void> {
  const { tx } = call;
  const { source_file_id } = await findPiece(tx, id);
  await refuseLocked(tx, id);
  await refuseUsed(
    tx,
    `SELECT 'immobilisations' AS what, count(*)::int AS count FROM fixed_asset
       WHERE source_doc_id = $1
     UNION ALL SELECT 'rapprochements', count(*)::int FROM reconciliation_group
       WHERE $1 IN (clearing_doc_id, adjustment_doc_id)`,
    id,
  );
  // The entry that would take this one back in the next year has nothing left to take back.
  const mirrors = await tx.all<{ id: string }>(
    "SELECT id FROM document WHERE metadata->>'type_od' = 'extourne' AND metadata->>'mirrors' = $1",
    [id],
  );
  for (const mirror of mirrors) await remove(mirror.id, call);
  await deleteStatementMovements(tx, id);
  await tx.run("DELETE FROM journal_entry_header WHERE source_doc_id = $1", [id]);
  await removeFromReconciliations(call, id);
  await tx.run("DELETE FROM document WHERE id = $1", [id]);
  if (source_file_id) await removeFile(call, source_file_id);
}

/** A movement whose last piece goes is open again. */
async function removeFromReconciliations({ tx }: ChangeCall, id: string): Promise<void> {
  const approved = await tx.first(
    `SELECT 1 FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
     JOIN journal_entry_header header ON header.source_txn_id = recon.txn_id
     WHERE doc_id = $1 AND header.decision = 'APPROVED'`,
    [id],
  );
  if (approved) {
    throw new Refusal(
      "Le règlement de cette pièce a une écriture approuvée. Contrepassez-la d’abord.",
    );
  }
  const groups = await tx.all<{ group_id: string }>(
    "SELECT DISTINCT group_id FROM reconciliation_item WHERE doc_id = $1",
    [id],
  );
  await tx.run("DELETE FROM reconciliation_item WHERE doc_id = $1", [id]);
  await tx.run(
    `DELETE FROM reconciliation_group recon WHERE id = ANY ($1)
       AND NOT EXISTS (SELECT 1 FROM reconciliation_item WHERE group_id = recon.id
                       AND role NOT IN ('FEE', 'ROUNDING', 'FX_DIFF'))`,
    [groups.map(({ group_id }) => group_id)],
  );
}

async function removeFile(call: ChangeCall, id: string): Promise<void> {
  const { tx } = call;
  const file = await tx.first<{ storage_url: string | null; parent_id: string | null }>(
    `SELECT storage_url, parent_id FROM source_file file WHERE id = $1
       AND NOT EXISTS (SELECT 1 FROM document WHERE source_file_id = file.id)
       AND NOT EXISTS (SELECT 1 FROM source_file part WHERE part.parent_id = file.id)`,
    [id],
  );
  if (!file) return;
  await tx.run("DELETE FROM source_file WHERE id = $1", [id]);
  const { storage_url } = file;
  if (storage_url && !storage_url.includes("://")) {
    await moveFile(call, storage_url, trashPath({ id, storage_url }));
  }
  // The original of the last segment goes with it, and may be imported again.
  if (file.parent_id) await removeFile(call, file.parent_id);
}

import type { ChangeCall } from "../core/tool";
import { takeBackSales } from "../entries/depreciation-plan";
import { refuseLocked } from "../pieces/data";
import { dropStatementMovements } from "../pieces/movements";
import { releasePiece } from "../reconciliation/groups";

/** Puts a piece aside: its payments are open again, and the movements of a statement go. */
export async function rejectPiece(call: ChangeCall, id: string, reason: string): Promise<void> {
  const { tx } = call;
  await refuseLocked(tx, id);
  await dropStatementMovements(tx, id);
  // What was approved, and reversed since, stays in the books.
  await tx.run(
    "DELETE FROM journal_entry_header WHERE source_doc_id = $1 AND decision <> 'APPROVED'",
    [id],
  );
  await releasePiece(call, id);
  await tx.run(
    `UPDATE document SET stage = 'rejected',
       metadata = metadata - 'settled_through' || jsonb_build_object('rejection_reason', $2::text)
     WHERE id = $1`,
    [id, reason],
  );
  await takeBackSales(tx);
}

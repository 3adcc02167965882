import type { Reader } from "../core/database";
import { changedMeanwhile } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { isReversible, reverseDocument } from "../entries/reverse";
import type { Piece } from "../pieces/facts";
import { findBilledPayouts } from "../reconciliation/billed-payouts";
import { explainMovement, findMovement, replaceItems } from "../reconciliation/groups";
import { rejectPiece } from "./reject-piece";

/** Sales that a closing counts leave their invoice: its money pays the closing, and the invoice goes. */
export async function countOnce(call: ChangeCall, piece: Piece): Promise<void> {
  const { tx } = call;
  const billed = await findBilledPayouts(tx, piece);
  if (!billed || billed.closings.length === 0) {
    throw changedMeanwhile("Cette pièce a");
  }
  for (const { payout, items } of billed.shares) {
    if (payout.group_id) await replaceItems(call, payout.group_id, items, {});
    else await explainMovement(call, await findMovement(tx, payout.id), items, {});
  }
  if (await isBooked(tx, piece.id)) await reverseDocument(call, piece.id, undefined);
  else await rejectPiece(call, piece.id, "Ventes déjà comptées");
}

const isBooked = (tx: Reader, id: string) =>
  tx.first(
    `SELECT 1 FROM journal_entry_header header WHERE source_doc_id = $1 AND ${isReversible} LIMIT 1`,
    [id],
  );

import type { Reader } from "../core/database";
import { changedMeanwhile } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { isReversible, reverseDocument } from "../entries/reverse";
import type { Piece } from "../pieces/facts";
import { findBilledPayouts } from "../reconciliation/billed-payouts";
import { explainMovement, findMovement, replaceItems } from "../reconciliation/groups";
import { findSameSales, passPayoutsOn } from "../reconciliation/same-sales";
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
  await leaveOut(call, piece);
}

/** A card service's statement goes where closings or invoices count its sales: its payouts pay these. */
export async function leaveStatement(call: ChangeCall, piece: Piece): Promise<void> {
  const same = await findSameSales(call.tx, piece);
  if (!same) throw changedMeanwhile("Cette pièce a");
  await passPayoutsOn(call.tx, piece.id, same);
  await leaveOut(call, piece);
}

async function leaveOut(call: ChangeCall, { id }: Piece): Promise<void> {
  if (await isBooked(call.tx, id)) await reverseDocument(call, id, undefined);
  else await rejectPiece(call, id, "Ventes déjà comptées");
}

const isBooked = (tx: Reader, id: string) =>
  tx.first(
    `SELECT 1 FROM journal_entry_header header WHERE source_doc_id = $1 AND ${isReversible} LIMIT 1`,
    [id],
  );

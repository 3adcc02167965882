import { toCents } from "../records/money";
import { distance, type PayablePiece } from "./known";
import type { LikelyPieces } from "./likely-pieces";

/** In days: the same shop's next receipt may be of nearly this sum. */
const HALF_A_MONTH = 15;

/** "383,04" paid as 383,00, or a cent more than its VAT comes to. Another purchase may have nearly the same price. */
export function roundingOf(
  piece: PayablePiece,
  { movement, moved, named, isAlong }: LikelyPieces,
): number {
  const cents = toCents(moved) - toCents(piece.open);
  const most = movement.amount > 0 || Number.isInteger(moved) ? 99 : 2;
  const isOther =
    piece.nature === "FRAIS" && distance(piece.date, movement.operation_date) > HALF_A_MONTH;
  const isRounded = piece.open > 0 && cents !== 0 && Math.abs(cents) <= most && !isOther;
  return isRounded && isAlong(piece) && named.has(piece) && !piece.is_foreign ? cents / 100 : 0;
}

import { subtract, toCents, toEuros } from "../records/money";
import { chargesFrenchVat, isInUnion } from "../records/third-parties";
import type { PayablePiece } from "./known";
import type { LikelyPieces } from "./likely-pieces";

/** In euros: what the banks between take of a transfer. */
const MOST_KEPT = 40;

/** A customer in Switzerland pays all of his invoice, and banks on the way keep 12 €. Within the Union they may not. */
export function keptAbroad(piece: PayablePiece, { movement, moved, named }: LikelyPieces): number {
  const place = { country: piece.country ?? "FR", vatNumber: undefined };
  const isAbroad = !isInUnion(place) && !chargesFrenchVat(place);
  const isPaid = movement.amount > 0 && piece.nature === "FACTURE_CLIENT" && named.has(piece);
  const kept = toEuros(subtract(toCents(piece.open), toCents(moved)));
  const isFee = kept >= 1 && kept <= Math.min(MOST_KEPT, piece.open / 10);
  return isAbroad && isPaid && isFee && !piece.is_foreign ? kept : 0;
}

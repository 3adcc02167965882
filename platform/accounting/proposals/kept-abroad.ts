import { subtract, toCents, toEuros } from "../records/money";
import { chargesFrenchVat, isInUnion } from "../records/third-parties";
import type { Movement } from "./known";
import type { LikelyPiece } from "./likely-piece";

/** In euros: what the banks between take of a transfer. */
const MOST_KEPT = 40;

/** A customer in Switzerland pays all of his invoice, and banks on the way keep 12 €. Within the Union they may not. */
export function keptAbroad(piece: LikelyPiece, { amount }: Movement): number {
  const place = { country: piece.country ?? "FR", vatNumber: undefined };
  const isAbroad = !isInUnion(place) && !chargesFrenchVat(place);
  const isPaid = amount > 0 && piece.nature === "FACTURE_CLIENT" && piece.isNamed;
  const kept = toEuros(subtract(toCents(piece.open), toCents(Math.abs(amount))));
  const isFee = kept >= 1 && kept <= Math.min(MOST_KEPT, piece.open / 10);
  return isAbroad && isPaid && isFee && !piece.is_foreign ? kept : 0;
}

import { isByCard, namedBy, saysAdvance, saysCosts, saysWhole } from "../records/bank-texts";
import type { Known, PayablePiece } from "./known";
import type { LikelyPieces } from "./likely-pieces";
import { roundingOf } from "./rounding";

/** A piece whose name fits, or nearly its amount, though the movement was rather for one that is missing. */
export const isUnlikely = (piece: PayablePiece, likely: LikelyPieces, known: Known) =>
  isOtherPurchase(piece, likely) ||
  isBeside(piece, likely) ||
  isForAnotherMovement(piece, likely, known);

/**
 * A receipt was paid in one sum, and a bill is hardly ever paid in part: its own paper is missing, unless the bank
 * says the whole name.
 */
function isOtherPurchase(piece: PayablePiece, likely: LikelyPieces) {
  const { movement, isExact, isNumbered, isShare, isWritten } = likely;
  const isPart =
    movement.amount < 0 && !piece.is_foreign && !isExact(piece) && roundingOf(piece, likely) === 0;
  if (!isPart || piece.nature === "FRAIS") return isPart;
  if (piece.nature !== "FACTURE_FOURNISSEUR" || isNumbered(piece)) return false;
  return isByCard(movement.label)
    ? !(isShare(piece) && isWritten(piece))
    : !saysWhole(movement.label, piece.party ?? "");
}

/** A deposit was taken off the invoice that came later, and costs that were paid for the company are no part of wages. */
const isBeside = (piece: PayablePiece, { movement, isExact, isWritten }: LikelyPieces) =>
  !isExact(piece) &&
  ((saysAdvance(movement.label) && !isWritten(piece)) ||
    (saysCosts(movement.label) && piece.nature === "BULLETIN_PAIE"));

/** Another payment of its party comes to it: a rent of 1 020 is no part of the next one, which is 1 038. */
const isForAnotherMovement = (
  piece: PayablePiece,
  { movement, named, isExact, isNumbered }: LikelyPieces,
  { movements }: Known,
) =>
  !isExact(piece) &&
  named.has(piece) &&
  !isNumbered(piece) &&
  movements.some(
    ({ id, amount, label }) =>
      id !== movement.id &&
      amount === piece.sign * piece.open &&
      namedBy(label, { thirdParty: piece.party }) !== undefined,
  );

import { isOfTreasury, isRemittance, saysAdvance, saysCheques } from "../records/bank-texts";
import { toCents } from "../records/money";
import { inEuros, inFewWords, joined } from "../records/texts";
import { saysClaim, saysNoticed } from "./category-words";
import { distance, type PayablePiece, pieceName } from "./known";
import type { LikelyPieces } from "./likely-pieces";
import { isRatherNext } from "./paid-pieces";
import { type Proposal, pieceLine, roundingLine, toldWords, wholePieceLine } from "./proposal";

/** In days: some bill a month's price a week after they took it. */
const HALF_A_MONTH = 15;

const namesNoCustomer = (label: string) =>
  isRemittance(label) || saysCheques(label) || isOfTreasury(label) || saysClaim(label);

/** "383,04" paid as 383,00, or a cent more than its VAT comes to. Another purchase may have nearly the same price. */
export function roundingOf(
  piece: PayablePiece,
  { movement, moved, named, isAlong }: LikelyPieces,
): number {
  const cents = toCents(moved) - toCents(piece.open);
  const most = movement.amount > 0 || Number.isInteger(moved) ? 99 : 2;
  // The same shop's next receipt may be of nearly this sum.
  const isOther =
    piece.nature === "FRAIS" && distance(piece.date, movement.operation_date) > HALF_A_MONTH;
  const isRounded = piece.open > 0 && cents !== 0 && Math.abs(cents) <= most && !isOther;
  return isRounded && isAlong(piece) && named.has(piece) && !piece.is_foreign ? cents / 100 : 0;
}

function stateOf({ open, is_given_up }: PayablePiece): string {
  if (open > 0) return inEuros(open);
  return is_given_up ? "Soldée par une écriture" : "Déjà réglée";
}

/** A piece that a movement may be for, with what speaks for it and against it. */
export function proposePiece(piece: PayablePiece, likely: LikelyPieces): Proposal {
  const { movement, moved, named, isNumbered, isAlong, isExact, isWritten, isPaidAgain } = likely;
  const rounding = roundingOf(piece, likely);
  /** Who sold something before may have bought something now. */
  const isOtherSum = piece.open === 0 && !isAlong(piece) && piece.paid !== moved;
  /** Who gives a purchase back got his credit note's money already. */
  const isReturned = piece.open === 0 && !isAlong(piece) && piece.nature.startsWith("AVOIR");
  const isNextMonths =
    piece.nature === "FACTURE_FOURNISSEUR" &&
    distance(piece.date, movement.operation_date) > HALF_A_MONTH;
  const isLater =
    !isWritten(piece) && (!isExact(piece) || isNextMonths || saysAdvance(movement.label));
  /** More than a bill, or one that came later, was paid for another one, or for one that is missing. */
  const isForAnother =
    isAlong(piece) &&
    piece.open > 0 &&
    !isNumbered(piece) &&
    (isLater || (moved > piece.open && rounding === 0 && !piece.is_foreign));
  const isNotice = piece.nature === "AVIS_FISCAL" && isExact(piece) && saysNoticed(movement.label);
  return {
    label: pieceName(piece),
    description: joined(
      piece.date && inFewWords(piece.date),
      stateOf(piece),
      isPaidAgain(piece) && "Payée deux fois\u00a0?",
      piece.open === 0 && !isAlong(piece) && "Remboursement\u00a0?",
      piece.is_overpaid && "Trop réglée",
      isExact(piece) && "Montant exact",
      rounding !== 0 && "À l’arrondi près",
      named.has(piece) && toldWords[isNumbered(piece) ? "number" : "name"],
    ),
    lines:
      rounding === 0
        ? [pieceLine(piece, movement)]
        : [wholePieceLine(piece), ...roundingLine(rounding)],
    isSure: isExact(piece) && named.has(piece) && !isForAnother,
    isLast: isRatherNext(piece, likely),
    isDoubtful:
      isPaidAgain(piece) ||
      isOtherSum ||
      isReturned ||
      isForAnother ||
      !(named.has(piece) || namesNoCustomer(movement.label) || isNotice),
  };
}

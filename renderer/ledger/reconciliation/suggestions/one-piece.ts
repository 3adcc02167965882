/*
 * Turns one payable piece, weighed against a movement, into the suggestion shown for it.
 * `suggestPiece` takes its tests from `LikelyPieces` and settles the rounding first, because that
 * value decides both a word of the description and which lines are proposed. The description
 * collects whichever remarks hold. Which pieces are asked about, and in what order they appear, is
 * up to the caller.
 */
import { isRemittance } from "../../../../platform/accounting/records/takings";
import { formatDate } from "../../../forms/document-values";
import { joined } from "../../../foundation/values";
import { formatAmount } from "../../../tables/amount";
import { amountCents } from "../../records/amounts";
import { pieceName } from "../counterparts";
import type { PayablePiece } from "../reconciliation-sql";
import type { LikelyPieces } from "./likely-pieces";
import { isRatherNext } from "./paid-pieces";
import { pieceLine, roundingLine, type Suggestion, toldWords, wholePieceLine } from "./suggestion";

/** "383,04" paid as 383,00. */
function roundingOf(piece: PayablePiece, { moved, named, isAlong }: LikelyPieces): number {
  const cents = amountCents(moved) - amountCents(piece.open);
  // Both bounds are strict: a gap of 99 cents still counts as rounding, a full euro doesn't.
  const isRounded = cents !== 0 && Math.abs(cents) < 100;
  // The sign is kept: 383.00 moved against 383.04 open is -4 cents, so -0.04. The piece's whole
  // 383.04 and a rounding line of -0.04 then add up to what moved.
  return isRounded && isAlong(piece) && named.has(piece) && !piece.is_foreign ? cents / 100 : 0;
}

function stateOf({ open, is_given_up }: PayablePiece): string {
  if (open > 0) return `${formatAmount(open)}\u00a0€`;
  // Nothing is open any more, either because the rest was given up or because it was paid.
  return is_given_up ? "Soldée par une écriture" : "Déjà réglée";
}

/** A piece that a movement may be for, with what speaks for it and against it. */
export function suggestPiece(piece: PayablePiece, likely: LikelyPieces): Suggestion {
  const { movement, moved, named, isNumbered, isAlong, isExact, isPaidAgain } = likely;
  const rounding = roundingOf(piece, likely);
  /** Who sold something before may have bought something now. */
  const isOtherSum = piece.open === 0 && !isAlong(piece) && piece.paid !== moved;
  return {
    label: pieceName(piece),
    description: joined(
      piece.date && formatDate(piece.date),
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
    isSure: isExact(piece) && named.has(piece),
    isLast: isRatherNext(piece, likely),
    // Takings name nobody.
    isDoubtful:
      isPaidAgain(piece) || isOtherSum || (!named.has(piece) && !isRemittance(movement.label)),
  };
}

import { inEuros, inFewWords, joined } from "../records/texts";
import { doubtsOf } from "./doubts";
import { keptAbroad } from "./kept-abroad";
import { type PayablePiece, pieceName } from "./known";
import type { LikelyPieces } from "./likely-pieces";
import {
  feeLine,
  type Proposal,
  pieceLine,
  roundingLine,
  toldWords,
  wholePieceLine,
} from "./proposal";
import { roundingOf } from "./rounding";

function stateOf({ open, is_given_up }: PayablePiece): string {
  if (open > 0) return inEuros(open);
  return is_given_up ? "Soldée par une écriture" : "Déjà réglée";
}

/** A piece that a movement may be for, with what speaks for it and against it. */
export function proposePiece(
  piece: PayablePiece,
  likely: LikelyPieces,
  isFormerLikely: boolean,
): Proposal {
  const { movement, named, isNumbered, isAlong, isExact, isPaidAgain } = likely;
  const rounding = roundingOf(piece, likely);
  const kept = keptAbroad(piece, likely);
  const rest = kept > 0 ? [feeLine(kept)] : roundingLine(rounding);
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
      kept > 0 && `Moins ${inEuros(kept)} de frais\u00a0?`,
      named.has(piece) && toldWords[isNumbered(piece) ? "number" : "name"],
    ),
    lines: rest.length > 0 ? [wholePieceLine(piece), ...rest] : [pieceLine(piece, movement)],
    ...doubtsOf(piece, likely, isFormerLikely),
  };
}

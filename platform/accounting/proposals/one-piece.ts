/*
 * Turns one likely piece into a proposal: its name, a description joined from the remarks that
 * apply, the lines to book, and a state that stateFor weighs against the other candidates.
 */
import { add, toCents, toEuros } from "../records/money";
import { inEuros, inFewWords, joined } from "../records/texts";
import { stateFor } from "./doubts";
import { keptAbroad } from "./kept-abroad";
import { isInsured, type PayablePiece, pieceName } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import {
  feeLine,
  type Proposal,
  pieceLine,
  roundingLine,
  toldWords,
  wholePieceLine,
} from "./proposal";

function stateOf({ open, is_given_up }: PayablePiece): string {
  if (open > 0) return inEuros(open);
  return is_given_up ? "Soldée par une écriture" : "Déjà réglée";
}

/** A piece that a movement may be for, with what speaks for it and against it. */
export function proposePiece(
  piece: LikelyPiece,
  likely: Likely,
  isFormerLikely: boolean,
): Proposal {
  const { rounding } = piece;
  // What was kept of a deposit is looked up by the movement's id; a piece that is no deposit, or
  // has no entry, gives 0 and leaves the question to keptAbroad.
  const keptOfDeposit = (piece.isDeposit && piece.kept?.[likely.movement.id]) || 0;
  const kept = keptOfDeposit || keptAbroad(piece, likely.movement);
  // A fee takes the place of the rounding line, so the two never stand together.
  const rest = kept > 0 ? [feeLine(kept)] : roundingLine(rounding);
  // The deposit's line has to hold what arrived plus what was kept: 97 moved and 3 kept make 100,
  // beside a fee line for the 3. Adding in cents avoids floating-point remainders.
  const deposit = toEuros(add(toCents(likely.moved), toCents(keptOfDeposit)));
  const whole = { ...wholePieceLine(piece), ...(keptOfDeposit > 0 && { amount: deposit }) };
  return {
    label: pieceName(piece),
    description: joined(
      piece.date && inFewWords(piece.date),
      stateOf(piece),
      isInsured(piece) && "Au lieu de l’assurance",
      piece.isPaidAgain && "Payée deux fois\u00a0?",
      piece.open === 0 && !piece.isAlong && "Remboursement\u00a0?",
      piece.is_overpaid && "Trop réglée",
      piece.isExact && "Montant exact",
      piece.isDeposit && "Acompte qu’elle déduit",
      rounding !== 0 && "À l’arrondi près",
      kept > 0 && `Moins ${inEuros(kept)} de frais\u00a0?`,
      piece.isNamed && toldWords[piece.isNumbered ? "number" : "name"],
    ),
    lines: rest.length > 0 ? [whole, ...rest] : [pieceLine(piece, likely.movement)],
    state: stateFor(piece, likely, isFormerLikely),
  };
}

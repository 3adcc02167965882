import { isByCard } from "../records/bank-texts";
import type { Movement } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { isTakenByTerminal, saysBounced, saysGivenBack } from "./says-given-back";

/** A payment that the bank took back, without a word on whose it was. */
const saysTakenBack = (text: string) => saysBounced(text) || saysGivenBack(text);

/** In days: who pays twice by mistake does so soon, and a fee comes back each month. */
const SOON = 20;

/** A month's fee is often paid before its invoice is written, and then looks like that of the last month. */
export const isRatherNext = ({ isPaidAgain, apart }: LikelyPiece, { amount }: Movement) =>
  amount > 0 && isPaidAgain && apart > SOON;

/** Pieces that are paid already, and that a movement may pay once more or give back. */
export function paidPieces(likely: Likely) {
  const { movement, moved, pieces, payable, isExpected, isTaken } = likely;
  /** A bill of each month: what is paid once more has one of its own. */
  const isSeries = ({ party }: LikelyPiece) =>
    pieces.filter((one) => one.party === party && one.open === 0 && one.isAlong).length > 1;
  /** Nobody takes the same bill again weeks later: only its next one is missing. So is that of a rent. */
  const isNext = (piece: LikelyPiece) =>
    movement.amount < 0 &&
    piece.paid === moved &&
    (isTaken || piece.category === "loyer") &&
    piece.apart > SOON;
  /** "CB QUINCAILLERIE MOREL": what is bought gives no customer his money back. */
  const isBought = movement.amount < 0 && isByCard(movement.label) && !isTakenByTerminal(movement);
  const settled = pieces
    .filter((piece) => piece.open === 0 && piece.isNamed && (piece.isAlong || !isBought))
    .filter((piece) => !piece.isAlong || !(isSeries(piece) || isNext(piece)))
    // While an invoice of 100 is open, 100 are hardly for last month's, nor for one of 250 that is paid already.
    .filter((piece) => !isExpected || (piece.paid === moved && !piece.isAlong));
  /** "VIR LOLA VEY" 240, whose invoice of 240 counts as paid in cash: hardly for what another one owes. */
  const isOnceMore = (piece: LikelyPiece) =>
    piece.isPaidAgain && piece.paid === moved && !payable.some((one) => one.isNamed);
  /** Whose invoice was lost pays it after all: hardly too much for a smaller one. */
  const isFirst = (piece: LikelyPiece) =>
    isOnceMore(piece) || (piece.is_given_up === true && piece.isAlong && piece.paid === moved);
  return {
    onceMore: settled.filter(isFirst),
    others: settled.filter((piece) => !isFirst(piece)),
    takenBack: pieces
      .filter((piece) => saysTakenBack(movement.label) && !piece.isNamed && !piece.isAlong)
      .filter(({ open, paid }) => open === 0 && paid === moved),
  };
}

import { isOfTill } from "../records/settling";
import { type Former, proposeFormer, proposeSharedWeek } from "./former-books";
import { partlyPaid } from "./invoice-parts";
import type { Known, Movement } from "./known";
import { likelyFor } from "./likely";
import { byAge, type LikelyPiece } from "./likely-piece";
import { proposeNetClosing } from "./net-closing";
import { proposePiece } from "./one-piece";
import { proposePaidOut } from "./paid-out";
import { paidPieces } from "./paid-pieces";
import { choicesOf, type Proposal } from "./proposal";
import { proposeNetRents, proposeSums } from "./several-pieces";
import { proposeTransfers } from "./transfers";
import { isUnlikely } from "./unlikely-pieces";
import { proposeCategories } from "./without-piece";

/** What a movement was most likely for: the kinds of proposals in their order. */
export function proposalsFor(known: Known, movement: Movement): readonly Proposal[] {
  const likely = likelyFor(known, movement);
  const { moved, payable, instalments } = likely;
  const sums = proposeSums(likely);
  const together = sums.length > 0 ? sums : proposeNetRents(likely);
  const paidOut = proposePaidOut(likely, together);
  const { closings } = paidOut;
  /** The closing that was found has just this sum: one of long before that has as much left is less likely. */
  const isCounted = payable.some((one) => one.isExact && choicesOf(closings).has(one.id));
  const netClosing = proposeNetClosing(likely);
  const paid = paidPieces(likely);
  const parts = partlyPaid(likely);
  const transfers = proposeTransfers(likely);
  const former = proposeFormer(likely, closings[0], paidOut.isInvoiced);
  const ofBefore = (place: Former["place"]) => (former?.place === place ? [former.proposal] : []);
  const propose = (piece: LikelyPiece) => proposePiece(piece, likely, former !== undefined);
  const told = new Set([
    ...choicesOf([...together, ...netClosing]),
    ...paidOut.told,
    ...parts.byInsurer.map(({ id }) => id),
  ]);
  const found = [
    ...netClosing.filter(({ state }) => state === "sure"),
    ...payable
      .filter((piece) => piece.isExact && piece.isNamed)
      .toSorted(byAge(movement))
      .map(propose),
    ...instalments.map(propose),
    ...together,
    ...transfers.usual,
    ...parts.byInsurer.map(propose),
    ...proposeCategories(likely),
    ...ofBefore("first"),
    ...paid.onceMore.map(propose),
    ...paidOut.order,
    // Its amount or its name alone.
    ...payable
      .filter((piece) => piece.isExact !== piece.isNamed && !told.has(piece.id))
      .filter((piece) => !instalments.includes(piece) && !isUnlikely(piece, likely))
      // The next days of a salon take cheques of the same price.
      .filter(
        (piece) =>
          closings.length === 0 || !isOfTill(piece.party) || (piece.isBefore && !isCounted),
      )
      .toSorted(
        (one, other) => rank(one, moved) - rank(other, moved) || byAge(movement)(one, other),
      )
      .map(propose),
    ...proposeSharedWeek(likely, closings[0]),
    ...paidOut.inARow.toSpliced(1, 0, ...ofBefore("beside")),
    ...transfers.slow,
    ...paidOut.lessFee,
    ...paid.others.map(propose),
    ...netClosing.filter(({ state }) => state !== "sure"),
    ...paid.takenBack.map(propose),
  ];
  const last = [...ofBefore("last"), ...parts.byCustomer.map(propose)];
  return (found.length > 0 ? found : last).slice(0, 3);
}

/** 100 are rather a part of 250 than too much for 80, and rather for a piece that was written by then. */
const rank = (piece: LikelyPiece, moved: number) =>
  (piece.isOfFamily ? -4 : 0) +
  (piece.open < moved && !piece.is_foreign ? 2 : 0) +
  (piece.isBefore ? 0 : 1);

import { isOfTill } from "../records/settling";
import { withRoomFirst } from "./counted-invoices";
import { isAfterFormer, isNamedDebtor } from "./former-books";
import { partlyPaid } from "./invoice-parts";
import type { Likely } from "./likely";
import { byAge, type LikelyPiece } from "./likely-piece";
import type { PaidOut } from "./paid-out";
import { choicesOf, type Proposal } from "./proposal";
import { isBesideRate } from "./rounding";
import { isOfNextOrder, isUnlikely } from "./unlikely-pieces";

/** Pieces that are open, and that a movement may pay alone. */
export function openPieces(
  likely: Likely,
  { closings, all, ofDay }: Pick<PaidOut, "closings" | "all" | "ofDay">,
  others: readonly Proposal[],
  isFormerLikely: boolean,
) {
  const { movement, moved, payable, instalments } = likely;
  const parts = partlyPaid(likely);
  const told = choicesOf([...all, ...others]);
  const counted = choicesOf(closings);
  /** The closing that was found has just this sum: one of long before that has as much left is less likely. */
  const isCounted =
    payable.some((one) => one.isExact && counted.has(one.id)) ||
    closings.some((one) => isLessItsBill(one, likely));
  /** The next days of a salon take cheques of the same price. */
  const isOfOtherDay = ({ party, isBefore }: LikelyPiece) =>
    isOfTill(party) && (ofDay.length > 0 || (closings.length > 0 && (!isBefore || isCounted)));
  const own = payable.filter((piece) => !isOfNextOrder(piece));
  const byBoth = withRoomFirst(
    own
      .filter(({ isExact, isNamed, isDeposit }) => isExact && isNamed && !isDeposit)
      .toSorted(byAge(movement)),
    likely,
  );
  const isFormer = isFormerLikely || isNamedDebtor(likely);
  const isLater = (piece: LikelyPiece) => isFormer && isAfterFormer(piece, likely);
  return {
    ...parts,
    byDeposit: payable.filter(({ isDeposit }) => isDeposit),
    /** Its name and its amount. */
    byBoth: byBoth.filter((piece) => !isLater(piece)),
    /** As much was owed when the books began. */
    afterFormer: byBoth.filter(isLater),
    /** Its amount or its name alone. */
    byOne: own
      .filter((piece) => piece.isExact !== piece.isNamed && !piece.isDeposit && !told.has(piece.id))
      .filter((piece) => !instalments.includes(piece) && !parts.byInsurer.includes(piece))
      .filter((piece) => !isUnlikely(piece, likely) && !isOfOtherDay(piece))
      .toSorted(
        (one, other) => rank(one, moved) - rank(other, moved) || byAge(movement)(one, other),
      ),
  };
}

/** A week's sales and the bill of what was kept of them, both to the cent. */
const isLessItsBill = ({ lines }: Proposal, { open }: Likely) =>
  lines.length === 2 &&
  lines.every(({ choice, amount }) =>
    open.some((piece) => piece.id === choice && piece.open === amount),
  );

/**
 * Whom the bank names comes before who owes just this sum, unless they are of one family. 100 are rather a part of 250
 * than too much for 80, and rather for a piece that was written by then. Of invoices in dollars all may be named.
 */
const rank = (piece: LikelyPiece, moved: number) =>
  (isBesideRate(piece, moved) ? 16 : 0) +
  (piece.isOfFamily ? -8 : 0) +
  (piece.isNamed ? 0 : 4) +
  (piece.open < moved && !piece.is_foreign ? 2 : 0) +
  (piece.isBefore ? 0 : 1);

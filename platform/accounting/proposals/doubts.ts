import { isOfTreasury, isRemittance, saysAdvance, saysCheques } from "../records/bank-texts";
import { addDays } from "../records/days";
import { saysClaim, saysNoticed } from "./category-words";
import { distance, isFormerDebt, type PayablePiece } from "./known";
import type { LikelyPieces } from "./likely-pieces";
import { isRatherNext } from "./paid-pieces";
import type { Proposal } from "./proposal";
import { roundingOf } from "./rounding";

/** In days: some bill a month's price a week after they took it. */
const HALF_A_MONTH = 15;
/** In days: firms take weeks. */
const SOON_PAID = 8;

const namesNoCustomer = (label: string) =>
  isRemittance(label) || saysCheques(label) || isOfTreasury(label) || saysClaim(label);

/**
 * Whether a piece is so likely that Enter books it, or is asked about, for its movement's own one may be missing.
 * What was owed before the books began may be likely too.
 */
export function doubtsOf(
  piece: PayablePiece,
  likely: LikelyPieces,
  isFormerLikely: boolean,
): Pick<Proposal, "isSure" | "isDoubtful" | "isLast"> {
  const { movement, moved, instalments, named, isNumbered, isAlong } = likely;
  const { isExact, isWritten, isPaidAgain } = likely;
  const isBesideOthers = isOneOfSeveral(piece, likely, isFormerLikely);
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
    (isLater || (moved > piece.open && roundingOf(piece, likely) === 0 && !piece.is_foreign));
  /** A cheque that pays a part names nobody. */
  const isPartOfUnnamed = piece.open > moved && !named.has(piece);
  const isNotice = piece.nature === "AVIS_FISCAL" && isExact(piece) && saysNoticed(movement.label);
  return {
    isSure:
      ((isExact(piece) && named.has(piece) && !isForAnother) || instalments.includes(piece)) &&
      !isBesideOthers,
    isLast: isRatherNext(piece, likely),
    isDoubtful:
      isBesideOthers ||
      isPaidAgain(piece) ||
      isOtherSum ||
      isReturned ||
      isForAnother ||
      isPartOfUnnamed ||
      !(named.has(piece) || namesNoCustomer(movement.label) || isNotice),
  };
}

/** Another piece, or what was owed before the books, is as likely. */
function isOneOfSeveral(piece: PayablePiece, likely: LikelyPieces, isFormerLikely: boolean) {
  const { movement, moved, payable, instalments, named, isTakings } = likely;
  const { isNumbered, isExact, isOfFamily, isShare, isWritten } = likely;
  const others = payable.filter((one) => one !== piece);
  const isPartial = (one: PayablePiece) =>
    one.open > moved &&
    !one.is_foreign &&
    // A customer's excess for his next repair is often as much as for the last one.
    !(movement.amount < 0 && instalments.includes(one)) &&
    !isNumbered(one) &&
    !isShare(one);
  /** It may be all of what was owed before, or a part of another one. */
  const isPartOfAny =
    isPartial(piece) &&
    (isFormerLikely || others.some((one) => isOfFamily(one) || (named.has(one) && isPartial(one))));
  /** A cheque names nobody, and another piece has this price too. */
  const isOfAnybody =
    isExact(piece) && !named.has(piece) && others.some((one) => isExact(one) && isWritten(one));
  /** Who buys for the same price each month, and owed some before, hardly pays what was only just written. */
  const isForFormer =
    movement.amount > 0 &&
    !isTakings &&
    !isNumbered(piece) &&
    !isFormerDebt(piece) &&
    (piece.date ?? "") > addDays(movement.operation_date ?? "9999-12-31", -SOON_PAID) &&
    (isFormerLikely || payable.some((one) => isFormerDebt(one) && named.has(one)));
  return isPartOfAny || isOfAnybody || isForFormer;
}

import {
  isOfTreasury,
  isRemittance,
  saysAdvance,
  saysCheques,
  tellsAnotherToo,
} from "../records/bank-texts";
import { addDays } from "../records/days";
import { saysClaim, saysNoticed, saysPartnersAccount } from "./category-words";
import { isAfterFormer, isFormerDebtor, isNamedDebtor } from "./former-books";
import { tellsPart } from "./invoice-parts";
import { isFormerDebt } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { isRatherNext } from "./paid-pieces";
import { type ProposalState, stateBy } from "./proposal";
import { isBesideRate } from "./rounding";
import { isPartTaken } from "./unlikely-pieces";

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
export function stateFor(
  piece: LikelyPiece,
  likely: Likely,
  isFormerLikely: boolean,
): ProposalState {
  const { movement, moved, payable, instalments } = likely;
  if (piece.isDeposit) {
    // Other sales may have brought about as much.
    const isGuessed = piece.kept?.[movement.id] !== undefined && likely.payer.kept === null;
    return stateBy(piece.isNamed, isGuessed);
  }
  const isBesideOthers = isOneOfSeveral(piece, likely, isFormerLikely);
  /** Who sold something before may have bought something now. */
  const isOtherSum = piece.open === 0 && !piece.isAlong && piece.paid !== moved;
  /** Who gives a purchase back got his credit note's money already. */
  const isReturned = piece.open === 0 && !piece.isAlong && piece.nature.startsWith("AVOIR");
  const isNextMonths = piece.nature === "FACTURE_FOURNISSEUR" && piece.apart > HALF_A_MONTH;
  const isLater =
    !piece.isWritten && (!piece.isExact || isNextMonths || saysAdvance(movement.label));
  /** Who tells several numbers pays some of each, though one may wait for an answer. */
  const isToldAlone =
    piece.isNumbered &&
    !payable.some((one) => one !== piece && one.isNumbered) &&
    !tellsAnotherToo(movement.label, piece.number);
  /** More than a bill, or one that came later, was paid for another one, or for one that is missing. */
  const isForAnother =
    piece.isAlong &&
    piece.open > 0 &&
    !isToldAlone &&
    (isLater ||
      saysPartnersAccount(movement.label) ||
      (moved > piece.open && piece.rounding === 0 && !piece.is_foreign));
  /** A cheque that pays a part names nobody. */
  const isPartOfUnnamed = piece.open > moved && !piece.isNamed && !tellsPart(piece, movement);
  const isNotice = piece.nature === "AVIS_FISCAL" && piece.isExact && saysNoticed(movement.label);
  const isSure =
    ((piece.isExact && piece.isNamed && !isForAnother) || instalments.includes(piece)) &&
    !isBesideOthers;
  const isDoubted =
    isBesideOthers ||
    piece.isPaidAgain ||
    isOtherSum ||
    isReturned ||
    isForAnother ||
    isPartOfUnnamed ||
    isPartTaken(piece, likely) ||
    isBesideRate(piece, moved) ||
    !(piece.isNamed || namesNoCustomer(movement.label) || isNotice);
  return isRatherNext(piece, movement) ? "last" : stateBy(isSure, isDoubted);
}

/** Another piece, or what was owed before the books, is as likely. */
function isOneOfSeveral(piece: LikelyPiece, likely: Likely, isFormerLikely: boolean) {
  const { movement, moved, payable, instalments, isTakings } = likely;
  const others = payable.filter((one) => one !== piece);
  const isPartial = (one: LikelyPiece) =>
    one.open > moved &&
    !one.is_foreign &&
    // A customer's excess for his next repair is often as much as for the last one.
    !(movement.amount < 0 && instalments.includes(one)) &&
    !one.isNumbered &&
    !one.isShare;
  /** It may be all of what was owed before, or a part of another one. */
  const isPartOfAny =
    isPartial(piece) &&
    (isFormerLikely ||
      (piece.isNamed && isFormerDebtor(likely)) ||
      others.some((one) => one.isOfFamily || (one.isNamed && isPartial(one))));
  /** A cheque names nobody, and another customer owes this price too. */
  const isOfAnybody =
    piece.isExact &&
    !piece.isNamed &&
    others.some((one) => one.isExact && one.isWritten && (!one.party || one.party !== piece.party));
  /** Who buys for the same price each month, and owed some before, hardly pays what was only just written. */
  const isJustWritten =
    movement.amount > 0 &&
    !isTakings &&
    !piece.isNumbered &&
    !isFormerDebt(piece) &&
    (piece.date ?? "") > addDays(movement.operation_date ?? "9999-12-31", -SOON_PAID);
  const isForFormer =
    ((isFormerLikely || isNamedDebtor(likely)) && isJustWritten) ||
    ((isFormerLikely || isFormerDebtor(likely)) && isAfterFormer(piece, likely));
  return isPartOfAny || isOfAnybody || isForFormer;
}

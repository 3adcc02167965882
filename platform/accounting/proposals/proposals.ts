import {
  isByCard,
  isNamedBy,
  isOfTreasury,
  namedBy,
  namesPerson,
  saysAdvance,
  saysCosts,
  saysWhole,
} from "../records/bank-texts";
import { addDays } from "../records/days";
import { isOfTill } from "../records/settling";
import { isKnownToPayOut } from "../records/takings";
import { inFewWords, joined } from "../records/texts";
import { proposeOrders } from "./card-orders";
import { type Former, isFormerDebt, proposeFormer, proposeSharedWeek } from "./former-books";
import type { Known, Movement, PayablePiece } from "./known";
import { likelyPieces } from "./likely-pieces";
import { proposePiece, roundingOf } from "./one-piece";
import { paidPieces, proposeNetClosing } from "./paid-pieces";
import { closingsOfDay, proposeClosings, proposePayouts } from "./payouts";
import { type Proposal, wholeLine } from "./proposal";
import { proposeNetRents, proposeSums } from "./several-pieces";
import { type OtherSide, otherSidesOf } from "./transfers";
import { proposeCategories } from "./without-piece";

/** In days. */
const USUAL_TRANSFER = 3;
/** In days: firms take weeks. */
const SOON_PAID = 8;

function proposeTransfer({ movement: other, isUndone }: OtherSide, movement: Movement): Proposal {
  return {
    label: joined(isUndone ? "Annulation" : "Virement entre comptes", other.label),
    description: joined(other.date && inFewWords(other.date), other.bank),
    lines: wholeLine("TXN_TO_TXN", other.id, movement),
  };
}

const isSameSale = (one: Proposal, other: Proposal) =>
  one.lines.some(({ choice }) => choice && other.lines.some((line) => line.choice === choice));

/** What a movement was most likely for. */
export function proposalsFor(known: Known, movement: Movement): readonly Proposal[] {
  const likely = likelyPieces(known, movement);
  const { moved, payable, instalments, named, isExact, isBefore, isTakings, byAge } = likely;
  const sums = proposeSums(likely);
  const together = sums.length > 0 ? sums : proposeNetRents(likely);
  const ofDay = closingsOfDay(likely);
  const isOfCustomer = isOfTreasury(movement.label) || namesPerson(movement.label);
  const orders = (isOfCustomer ? [] : proposeOrders(likely, known.movements)).filter(
    (one) => !together.some((other) => isSameSale(one, other)),
  );
  /** The oldest of those that have just this price. */
  const isWhole = ({ lines }: Proposal) => lines.length === 1;
  const ordered = new Set(orders.flatMap(({ lines }) => lines.map(({ choice }) => choice)));
  const several = orders.filter((one) => !isWhole(one));
  const lessFee = (isOfCustomer ? [] : proposePayouts(likely, ofDay)).filter(
    ({ lines }) => !ordered.has(lines[0]?.choice ?? ""),
  );
  const netClosing = proposeNetClosing(known, likely);
  const toldPieces = new Set(
    [...together, ...orders, ...lessFee, ...netClosing].flatMap(({ lines }) =>
      lines.map(({ choice }) => choice),
    ),
  );
  const isTold = ({ id }: PayablePiece) => toldPieces.has(id);
  const isKnownPayer = isKnownToPayOut(movement.label, likely.payer);
  /** "VIR SUMUP PAYMENTS" for "SumUp, ventes de mars". */
  const isNamed = ({ lines }: Proposal) =>
    payable.some(
      ({ id, says }) =>
        lines.some(({ choice }) => choice === id) && isNamedBy(movement.label, says),
    );
  const counting = (isTakings ? proposeClosings(likely, ofDay) : [])
    // A service that is new here may pay out another shop's sales than the till's, unless they come to its amount.
    .filter(
      (one) =>
        isKnownPayer || isNamed(one) || one.isSure || one.lines.some(({ kind }) => kind === "FEE"),
    )
    // Told more exactly by what went back or was billed, it keeps its place.
    .map((one) => lessFee.find((other) => isSameSale(one, other)) ?? one)
    .filter((one) => !together.some((other) => isSameSale(one, other)));
  // Others' alone stand beside the question where the money comes from: his own is missing, or told already.
  const closings = counting.every(({ isDoubtful }) => isDoubtful) ? [] : [...new Set(counting)];
  const isClosing = ({ id }: PayablePiece) =>
    closings.some(({ lines }) => lines.some(({ choice }) => choice === id));
  /** A closing that this money would only be a part of says less than invoices that come to it, unless he paid such before. */
  const isPart =
    likely.payer.told !== "takings" &&
    payable.some(({ id, open }) =>
      closings[0]?.lines.some(({ choice, amount }) => choice === id && amount < open),
    );
  /**
   * A receipt was paid in one sum, and a bill is hardly ever paid in part: its own paper is missing, unless the bank
   * says the whole name.
   */
  const isOtherPurchase = (piece: PayablePiece) =>
    movement.amount < 0 &&
    !piece.is_foreign &&
    !isExact(piece) &&
    roundingOf(piece, likely) === 0 &&
    (piece.nature === "FRAIS" ||
      (piece.nature === "FACTURE_FOURNISSEUR" &&
        !likely.isNumbered(piece) &&
        (isByCard(movement.label)
          ? !(likely.isShare(piece) && likely.isWritten(piece))
          : !saysWhole(movement.label, piece.party ?? ""))));
  /** A deposit was taken off the invoice that came later, and costs that were paid for the company are no part of wages. */
  const isBeside = (piece: PayablePiece) =>
    !isExact(piece) &&
    ((saysAdvance(movement.label) && !likely.isWritten(piece)) ||
      (saysCosts(movement.label) && piece.nature === "BULLETIN_PAIE"));
  /** Another payment of its party comes to it: a rent of 1 020 is no part of the next one, which is 1 038. */
  const isForAnother = (piece: PayablePiece) =>
    named.has(piece) &&
    !likely.isNumbered(piece) &&
    known.movements.some(
      ({ id, amount, label }) =>
        id !== movement.id &&
        amount === piece.sign * piece.open &&
        namedBy(label, { thirdParty: piece.party }) !== undefined,
    );
  const paid = paidPieces(likely);
  const transfers = otherSidesOf(movement, known.movements, { days: USUAL_TRANSFER });
  const slowTransfers = transfers.length > 0 ? [] : otherSidesOf(movement, known.movements);
  /** "VIR LINA MARTIN" may pay what Claire Martin owes, rather than a part of what Martin SAS does. */
  const isOfFamily = (piece: PayablePiece) =>
    isExact(piece) && namedBy(movement.label, { thirdParty: piece.party }) !== undefined;
  const rank = (piece: PayablePiece) =>
    (isOfFamily(piece) ? -4 : 0) +
    (piece.open < moved && !piece.is_foreign ? 2 : 0) +
    (isBefore(piece) ? 0 : 1);
  /** An invoice that was paid by card. */
  const isInvoiced = [...orders, ...lessFee].some(({ lines }) =>
    payable.some(({ id, party }) => id === lines[0]?.choice && !isOfTill(party)),
  );
  const former = proposeFormer(known, likely, closings[0], isInvoiced);
  const ofBefore = (place: Former["place"]) => (former?.place === place ? [former.proposal] : []);
  /** Who buys for the same price each month, and owed some before, hardly pays what was only just written. */
  const isForFormer = (piece: PayablePiece) =>
    movement.amount > 0 &&
    !isTakings &&
    !likely.isNumbered(piece) &&
    !isFormerDebt(piece) &&
    (piece.date ?? "") > addDays(movement.operation_date ?? "9999-12-31", -SOON_PAID) &&
    (former !== undefined || payable.some((other) => isFormerDebt(other) && named.has(other)));
  const propose = (piece: PayablePiece): Proposal => {
    const proposal = proposePiece(piece, likely);
    const isPartial = (one: PayablePiece) =>
      one.open > moved &&
      !one.is_foreign &&
      !instalments.includes(one) &&
      !likely.isNumbered(one) &&
      !likely.isShare(one);
    // It may be all of what was owed before, or a part of another one.
    const isUnsure =
      former !== undefined ||
      payable.some(
        (other) => other !== piece && (isOfFamily(other) || (named.has(other) && isPartial(other))),
      );
    /** A cheque names nobody, and another piece has this price too. */
    const isOneOfSeveral =
      isExact(piece) &&
      !named.has(piece) &&
      payable.some((other) => other !== piece && isExact(other) && likely.isWritten(other));
    return isOneOfSeveral || isForFormer(piece) || (isPartial(piece) && isUnsure)
      ? { ...proposal, isSure: false, isDoubtful: true }
      : proposal;
  };
  const found = [
    ...netClosing.filter(({ isSure }) => isSure),
    ...payable
      .filter((piece) => isExact(piece) && named.has(piece))
      .toSorted(byAge)
      .map(propose),
    ...instalments.map((piece) => ({ ...propose(piece), isSure: true })),
    ...together,
    ...transfers.map((one) => ({
      ...proposeTransfer(one, movement),
      isSure: transfers.length === 1,
    })),
    ...proposeCategories(known, movement, likely),
    ...ofBefore("first"),
    ...paid.onceMore.map(propose),
    ...orders.filter(isWhole),
    ...payable
      .filter((piece) => isExact(piece) !== named.has(piece) && !isTold(piece) && !isClosing(piece))
      .filter((piece) => !instalments.includes(piece) && !isOtherPurchase(piece))
      .filter((piece) => !isBeside(piece))
      .filter((piece) => isExact(piece) || !isForAnother(piece))
      // The next days of a salon take cheques of the same price.
      .filter((piece) => closings.length === 0 || !isOfTill(piece.party) || isBefore(piece))
      // 100 are rather a part of 250 than too much for 80, and rather for a piece that was written by then.
      .toSorted((a, b) => rank(a) - rank(b) || byAge(a, b))
      .map(propose),
    ...proposeSharedWeek(known, likely, closings[0]),
    ...(isPart ? [...several, ...closings] : [...closings, ...several]).toSpliced(
      1,
      0,
      ...ofBefore("beside"),
    ),
    ...slowTransfers.map((one) => proposeTransfer(one, movement)),
    ...lessFee.filter((one) => !closings.includes(one)),
    ...paid.others.map(propose),
    ...netClosing.filter(({ isSure }) => !isSure),
    ...paid.takenBack.map(propose),
  ];
  return (found.length > 0 ? found : ofBefore("last")).slice(0, 3);
}

/** Closings that money from somebody unknown may be a part of, beside what was proposed for it. */
export function closingsBeside(
  known: Known,
  movement: Movement,
  proposed: readonly Proposal[] = [],
): readonly Proposal[] | "above" {
  if (known.payer.told === "other") return [];
  const told = new Set(proposed.flatMap(({ lines }) => lines.map(({ choice }) => choice)));
  const found = proposeClosings(likelyPieces(known, movement));
  const others = found.filter(
    ({ lines }) => !lines.some(({ choice }) => choice && told.has(choice)),
  );
  return found.length > 0 && others.length === 0 ? "above" : others;
}

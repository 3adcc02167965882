import {
  isByCard,
  isDirectDebit,
  namedBy,
  saysAdvance,
  saysCheques,
  saysCosts,
  saysWhole,
} from "../records/bank-texts";
import { isOfTill } from "../records/settling";
import { meansBy } from "../records/takings";
import { distance, isFormerDebt, type Movement } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { takenByThen } from "./taken-by-then";

/** A piece whose name fits, or nearly its amount, though the movement was rather for one that is missing. */
export const isUnlikely = (piece: LikelyPiece, likely: Likely) =>
  isOtherPurchase(piece, likely.movement) ||
  isBeside(piece, likely.movement) ||
  isStrangers(piece, likely) ||
  isOfOtherSales(piece, likely) ||
  isForAnotherMovement(piece, likely);

/**
 * A receipt was paid in one sum, and a bill is hardly ever paid in part: its own paper is missing, unless the bank
 * says the whole name.
 */
function isOtherPurchase(piece: LikelyPiece, { amount, label }: Movement) {
  const isPart = amount < 0 && !piece.is_foreign && !piece.isExact && piece.rounding === 0;
  if (!isPart || piece.nature === "FRAIS") return isPart;
  if (piece.nature !== "FACTURE_FOURNISSEUR" || piece.isNumbered) return false;
  // Its price is taken at each limit, and billed at the month's end.
  if (piece.category === "publicite" && piece.isNamed && piece.apart <= 31) return false;
  return isByCard(label)
    ? !(piece.isShare && piece.isWritten)
    : !saysWhole(label, piece.party ?? "");
}

/**
 * Who takes the money himself takes all of a bill: it pays another one, which is missing or of before. Thirds, instalments
 * and energy, which is billed later, are parts.
 */
export const isPartTaken = (piece: LikelyPiece, { movement, moved, instalments }: Likely) =>
  isDirectDebit(movement.label) &&
  piece.nature === "FACTURE_FOURNISSEUR" &&
  piece.open > moved &&
  piece.rounding === 0 &&
  piece.category !== "energie" &&
  !piece.is_foreign &&
  !piece.isNumbered &&
  !piece.isShare &&
  !isFormerDebt(piece) &&
  !instalments.includes(piece);

/** A deposit was taken off the invoice that came later, and costs that were paid for the company are no part of wages. */
const isBeside = (piece: LikelyPiece, { label }: Movement) =>
  !piece.isExact &&
  ((saysAdvance(label) && !piece.isWritten) ||
    (saysCosts(label) && piece.nature === "BULLETIN_PAIE"));

/** Two often ask for one sum: the bank names somebody else. One tax office has many names. */
const isStrangers = (piece: LikelyPiece, { movement, whose }: Likely) =>
  !piece.isNamed &&
  namedBy(movement.label, { thirdParty: piece.party }) === undefined &&
  piece.nature !== "AVIS_FISCAL" &&
  !isOfTill(piece.party) &&
  whose({
    thirdParty: piece.party,
    number: piece.number,
    isDeposit: piece.nature.startsWith("ACOMPTE_"),
  }) === "other";

/**
 * Another payment of its party comes to it: a rent of 1 020 is no part of the next one, which is 1 038, and of two debits
 * of one sum the one without its name pays something else.
 */
const isForAnotherMovement = (piece: LikelyPiece, { movement, movements, payable }: Likely) =>
  (piece.isNamed ? !piece.isExact : piece.isExact && paysSomebody(movement)) &&
  !piece.isNumbered &&
  movements.some(
    ({ id, amount, label, date }) =>
      id !== movement.id &&
      amount === piece.sign * piece.open &&
      namedBy(label, { thirdParty: piece.party }) !== undefined &&
      !(piece.isBefore && payable.some((next) => isNextAlike(next, piece, date))),
  );

/** Wages are the same each month: what was paid at the end of the next one leaves this payslip open. */
const isNextAlike = (next: LikelyPiece, piece: LikelyPiece, paidOn: string | null) =>
  next.party === piece.party &&
  next.open === piece.open &&
  distance(next.date, paidOn) < distance(piece.date, paidOn);

/**
 * A closing that comes to it by chance: the bank's terminal tells another day, and insurers pay for some weeks at once
 * what waits the longest.
 */
const isOfOtherSales = (piece: LikelyPiece, likely: Likely) =>
  isOfTill(piece.party) &&
  piece.isExact &&
  (meansBy(likely.movement.label, likely.payer) === "insurer" ||
    !takenByThen(likely).includes(piece));

/** In days: some pay the rest when they get the goods, whose invoice follows. */
const BILLED_SOON = 8;

/**
 * Its deposit was paid by another movement: as much, weeks before it too, was paid for an order that isn't billed yet.
 * Instalments of energy are many.
 */
export const isOfNextOrder = ({
  deposits,
  isDeposit,
  isNumbered,
  isBefore,
  apart,
  category,
}: LikelyPiece) =>
  Boolean(deposits) &&
  category !== "energie" &&
  !isDeposit &&
  !isNumbered &&
  !isBefore &&
  apart > BILLED_SOON;

/** Whoever it is, the bank tells his name: of a cheque it doesn't. */
const paysSomebody = ({ amount, label }: Movement) => amount < 0 && !saysCheques(label);

import {
  isByCard,
  isDirectDebit,
  isTransfer,
  namedBy,
  tellsAnother,
  tellsMonthOf,
} from "../records/bank-texts";
import { isRent } from "../records/invoice-mentions";
import { toCents } from "../records/money";
import { isOfTill } from "../records/settling";
import { distance, isFormerDebt, type Movement, type PayablePiece } from "./known";
import { roundingOf } from "./rounding";

/** In days: the same month of another year is told with its year. */
const HALF_A_YEAR = 180;

/** A piece, with all that the movement says of it. */
export interface LikelyPiece extends PayablePiece {
  /** In the bank's text, by its number or by the name of its party. */
  readonly isNamed: boolean;
  /** By its number, and not only by a name. */
  readonly isNumbered: boolean;
  /** It is paid in the direction of the movement. */
  readonly isAlong: boolean;
  /** Just as much is open. */
  readonly isExact: boolean;
  /** The movement is a half, a third or a quarter of it, as instalments are. */
  readonly isShare: boolean;
  /** What was paid more or less than it says, in euros. */
  readonly rounding: number;
  /** In days. */
  readonly apart: number;
  readonly isBefore: boolean;
  /** Its month is in the bank's text. Rents are often billed in the month before, and balances bear their first day. */
  readonly isOfToldMonth: boolean;
  /**
   * By then, or soon after: some bill their subscription a day or two after they took its price. Who sends money himself
   * pays what is there.
   */
  readonly isWritten: boolean;
  /** "VIR LINA MARTIN" may pay what Claire Martin owes, rather than a part of what Martin SAS does. */
  readonly isOfFamily: boolean;
  readonly isPaidAgain: boolean;
  /** A statement of some of its sales has just this sum: nothing was kept of them, and what is left was sent back. */
  readonly isRestated: boolean;
  /** Weeks before the invoice that takes it off. */
  readonly isDeposit: boolean;
}

/** Whoever gets the money took it himself. */
export const isTakenBy = ({ label }: Pick<Movement, "label">) =>
  isDirectDebit(label) || isByCard(label);

const isSent = (movement: Movement) => movement.amount < 0 && !isTakenBy(movement);

/** Subscriptions in dollars are charged to a card, also where the bank tells no more than a name. */
const isCharged = ({ is_foreign }: PayablePiece, { label, amount }: Movement) =>
  is_foreign && amount < 0 && !isTransfer(label);

export function asLikely(
  piece: PayablePiece,
  movement: Movement,
  { isNamed, isNumbered }: Pick<LikelyPiece, "isNamed" | "isNumbered">,
): LikelyPiece {
  const { amount, label, operation_date } = movement;
  const { open, paid, sign, party } = piece;
  const moved = Math.abs(amount);
  const date = piece.date ?? "";
  const isAlong = sign * amount > 0;
  const isExact = open === moved;
  const apart = distance(piece.date, operation_date);
  const isBefore = date <= (operation_date ?? "");
  const [price, part] = [toCents(open + paid), toCents(moved)];
  return {
    isNamed,
    isNumbered,
    isAlong,
    isExact,
    isShare: [2, 3, 4].some((times) => Math.abs(price - times * part) <= times),
    rounding: isAlong && isNamed ? roundingOf(piece, amount, apart) : 0,
    apart,
    isBefore,
    isOfToldMonth:
      isNamed &&
      !isFormerDebt(piece) &&
      !isRent(piece.category) &&
      piece.category !== "loyer" &&
      apart < HALF_A_YEAR &&
      tellsMonthOf(label, date),
    isWritten: !operation_date || isBefore || (apart <= 3 && !isSent(movement)),
    isOfFamily:
      isExact &&
      namedBy(label, { thirdParty: party }) !== undefined &&
      !tellsAnother(label, piece.number),
    isPaidAgain: open === 0 && isAlong && !piece.is_given_up,
    isRestated: isAlong && (piece.restated?.includes(moved) ?? false),
    isDeposit: open > 0 && isAlong && (piece.deposits?.includes(movement.id) ?? false),
    // Last: a copy that gets more fields takes many times as long, and large books have thousands of pieces.
    ...piece,
  };
}

/** Who owes several bills pays the one whose month he tells, else the oldest first; who takes the money himself takes that of the last one. */
export const byAge = (movement: Movement) => (one: LikelyPiece, other: LikelyPiece) =>
  (movement.amount > 0 || isSent(movement)) &&
  [one, other].every(
    (piece) => piece.isWritten && !isOfTill(piece.party) && !isCharged(piece, movement),
  )
    ? Number(other.isOfToldMonth) - Number(one.isOfToldMonth) ||
      (one.date ?? "").localeCompare(other.date ?? "") ||
      // Balances bear the first day, as that month's invoice does.
      Number(isFormerDebt(other)) - Number(isFormerDebt(one))
    : 0;

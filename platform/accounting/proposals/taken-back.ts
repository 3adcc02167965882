import { isOfTerminal } from "../records/bank-texts";
import { type Day, later } from "../records/days";
import { subtract, toCents, toEuros, total } from "../records/money";
import { isOfTill } from "../records/settling";
import { dayIn } from "../records/till-reports";
import type { Known, Movement, OpenMovement, PayablePiece } from "./known";
import { isTakenByTerminal } from "./says-given-back";

type Books = Pick<Known, "pieces" | "movements">;

const closingDays = ({ pieces }: Pick<Books, "pieces">) =>
  pieces.flatMap(({ party, date }) => (date && isOfTill(party) ? date : []));

/** What nothing explains yet of all that a shop's terminal paid out and took back since the closing before this one. */
export function movedByTerminal(closing: Day, books: Books): readonly OpenMovement[] {
  const before = closingDays(books)
    .filter((date) => date < closing)
    .reduce(later, "");
  return books.movements.filter((one) => {
    const isMoved = isOfTerminal(one.label) || isTakenByTerminal(one);
    const day = isMoved && one.date && dayIn(one.label, one.date);
    return day && day > before && day <= closing;
  });
}

/** What the terminal took back of the sales that are counted together with those of a payout. */
function takenBackBeside(books: Books, { id, label, amount, operation_date: date }: Movement) {
  const day = amount > 0 && isOfTerminal(label) && date && dayIn(label, date);
  if (!day || !books.movements.some(isTakenByTerminal)) return undefined;
  const [closing] = closingDays(books)
    .filter((one) => one >= day)
    .toSorted();
  const moved = closing ? movedByTerminal(closing, books) : [];
  const back = total(moved.filter((one) => one.amount < 0).map((one) => one.amount));
  const isAmong = moved.some((one) => one.id === id);
  return back < 0 && isAmong
    ? { day, closing, back, left: total(moved.map((one) => one.amount)) }
    : undefined;
}

/** More is paid out of that week or month than its closing tells: what a payout lacks to it is no fee. */
export function isBesideTakenBack(books: Books, movement: Movement): boolean {
  const found = takenBackBeside(books, movement);
  return found !== undefined && found.closing !== found.day;
}

/**
 * A closing has taken off what customers got back, while the terminal pays out all sales and takes that back apart. Where
 * both come to what is open, to the cent, so much more is paid out.
 */
export function withTakenBack(books: Books, movement: Movement): readonly PayablePiece[] {
  const { pieces } = books;
  const found = takenBackBeside(books, movement);
  if (!found) return pieces;
  const { closing, back, left } = found;
  return pieces.map((piece) =>
    piece.date === closing && isOfTill(piece.party) && toCents(piece.open) === left
      ? { ...piece, open: toEuros(subtract(left, back)) }
      : piece,
  );
}

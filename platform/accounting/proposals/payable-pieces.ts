import { isNamedBy } from "../records/bank-texts";
import { add, subtract, toCents, toEuros } from "../records/money";
import { isFormerDebt, type Movement, type PaidPiece, type PayablePiece } from "./known";

interface Read {
  readonly open: readonly PayablePiece[];
  readonly paid: readonly PaidPiece[];
}

type Asked = Pick<Movement, "id" | "amount" | "label">;

/** Pieces that a movement may pay, pay twice or give money back for, and those that it pays already. */
export function payablePieces(movement: Asked, { open, paid }: Read): readonly PayablePiece[] {
  const { id: asked, amount } = movement;
  const own = new Set(paid.filter(({ movements }) => movements[asked]).map(({ id }) => id));
  const known = new Set(open.map(({ id }) => id));
  const repairs = paid.filter(({ insured }) => insured);
  // What was paid too much only comes back.
  const payable = open.filter(
    (one) =>
      !one.is_overpaid ||
      one.sign * amount > 0 ||
      own.has(one.id) ||
      (amount > 0 && one.orders?.is_ahead),
  );
  const ofDay = new Set(paid.flatMap(({ id, payouts }) => (payouts?.includes(asked) ? id : [])));
  const full = paid.filter(({ id }) => ofDay.has(id) && !payable.some((one) => one.id === id));
  return [
    ...payable.map((piece) => {
      const repair = repairs.find(({ id }) => id === piece.id);
      if (repair && isInsteadOfInsurer(repair, movement, piece.open)) {
        return stillOwed(piece, repair);
      }
      return ofDay.has(piece.id) ? { ...piece, isOfDay: true } : piece;
    }),
    ...full.map((piece) => ({ ...piece, isOfDay: true })),
    ...paid
      .filter((piece) => mayBeFor(piece, movement) && !piece.is_overpaid && !known.has(piece.id))
      .filter((piece) => !full.includes(piece))
      .map((piece) => (isInsteadOfInsurer(piece, movement) ? stillOwed(piece, piece) : piece)),
  ];
}

/** Customers who book there pay before they come: the last closing takes any such sum. */
const isPaidAhead = ({ orders }: PayablePiece, { amount, label }: Asked) =>
  amount > 0 && orders?.is_ahead === true && isNamedBy(label, orders.says);

/** Its insurer pays the company, which pays the garage itself: that alone, or with what is open besides. */
const isInsteadOfInsurer = (
  { insured, movements }: PaidPiece,
  { id, amount }: Pick<Movement, "id" | "amount">,
  open = 0,
) => Boolean(insured) && withInsured(open, insured) === -amount && !movements[id];

const withInsured = (open: number, insured: PaidPiece["insured"]) =>
  toEuros(add(toCents(open), toCents(insured ?? 0)));

const stillOwed = <Piece extends PayablePiece>(piece: Piece, { insured }: PaidPiece): Piece => ({
  ...piece,
  insured,
  open: withInsured(piece.open, insured),
  paid: toEuros(subtract(toCents(piece.paid), toCents(insured ?? 0))),
});

function mayBeFor(piece: PaidPiece, movement: Asked): boolean {
  if (movement.id in piece.movements || isInsteadOfInsurer(piece, movement)) return true;
  if (isPaidAhead(piece, movement)) return true;
  // What was owed before the books is paid once, but may bounce.
  const isBack = piece.sign * movement.amount < 0;
  return (isBack || !isFormerDebt(piece)) && mayBeAgain(piece, movement);
}

/** What is paid already is paid once more by the same sum alone, or comes back. */
export function mayBeAgain(
  { paid, sign, is_given_up }: PayablePiece,
  { amount }: Pick<Movement, "amount">,
): boolean {
  const moved = Math.abs(amount);
  const isBack = sign * amount < 0;
  return paid === moved || (isBack && paid > moved) || (is_given_up === true && sign * amount > 0);
}

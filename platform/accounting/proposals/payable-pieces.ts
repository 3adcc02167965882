import { add, subtract, toCents, toEuros } from "../records/money";
import { isFormerDebt, type Movement, type PaidPiece, type PayablePiece } from "./known";

interface Read {
  readonly open: readonly PayablePiece[];
  readonly paid: readonly PaidPiece[];
}

/** Pieces that a movement may pay, pay twice or give money back for, and those that it pays already. */
export function payablePieces(
  movement: Pick<Movement, "id" | "amount">,
  { open, paid }: Read,
): readonly PayablePiece[] {
  const { id: asked, amount } = movement;
  const own = new Set(paid.filter(({ movements }) => movements[asked]).map(({ id }) => id));
  const known = new Set(open.map(({ id }) => id));
  const repairs = paid.filter(({ insured }) => insured);
  return [
    // What was paid too much only comes back.
    ...open
      .filter(({ id, is_overpaid, sign }) => !is_overpaid || sign * amount > 0 || own.has(id))
      .map((piece) => {
        const repair = repairs.find(({ id }) => id === piece.id);
        return repair && isInsteadOfInsurer(repair, movement, piece.open)
          ? stillOwed(piece, repair)
          : piece;
      }),
    ...paid
      .filter((piece) => mayBeFor(piece, movement) && !piece.is_overpaid && !known.has(piece.id))
      .map((piece) => (isInsteadOfInsurer(piece, movement) ? stillOwed(piece, piece) : piece)),
  ];
}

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

function mayBeFor(piece: PaidPiece, { id, amount }: Pick<Movement, "id" | "amount">): boolean {
  if (id in piece.movements || isInsteadOfInsurer(piece, { id, amount })) return true;
  // Of former debts only those that it pays already.
  if (isFormerDebt(piece)) return false;
  const { paid, sign, is_given_up } = piece;
  const moved = Math.abs(amount);
  const isBack = sign * amount < 0;
  return paid === moved || (isBack && paid > moved) || (is_given_up === true && sign * amount > 0);
}

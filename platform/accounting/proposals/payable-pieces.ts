import type { Movement, PaidPiece, PayablePiece } from "./known";

interface Read {
  readonly open: readonly PayablePiece[];
  readonly paid: readonly PaidPiece[];
}

/** Pieces that a movement may pay, pay twice or give money back for, and those that it pays already. */
export function payablePieces(
  { id: asked, amount }: Pick<Movement, "id" | "amount">,
  { open, paid }: Read,
): readonly PayablePiece[] {
  const own = new Set(paid.filter(({ movements }) => movements[asked]).map(({ id }) => id));
  const known = new Set(open.map(({ id }) => id));
  return [
    // What was paid too much only comes back.
    ...open.filter(({ id, is_overpaid, sign }) => !is_overpaid || sign * amount > 0 || own.has(id)),
    ...paid.filter(
      ({ id, is_overpaid, movements }) => asked in movements && !is_overpaid && !known.has(id),
    ),
  ];
}

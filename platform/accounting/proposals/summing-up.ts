import { toCents } from "../records/money";
import type { LikelyPiece } from "./likely-piece";

type Summed = Pick<LikelyPiece, "sign" | "open">;

/** Of more pieces too many sums are possible to mean anything, unless it takes only a few of them. */
const MOST_TOGETHER = 12;
export const MOST_FOR_FEW = 24;
export const FEW = 4;

/**
 * Some of these pieces that come to exactly so many cents, less their credit notes: as few as can be, for many come to
 * any sum by chance.
 */
export function summingUpTo<Piece extends Summed>(
  pieces: readonly Piece[],
  cents: number,
  sign: number,
  least = 0,
): readonly Piece[] | undefined {
  const sums = pieces.map((piece) => piece.sign * sign * toCents(piece.open));
  /** The places of so many that come to the rest, from one place on. */
  const placesOf = (
    count: number,
    rest: number,
    from: number,
    end: number,
  ): number[] | undefined => {
    if (count === 0) return rest === 0 ? [] : undefined;
    for (let place = from; place <= end - count; place += 1) {
      const others = placesOf(count - 1, rest - (sums[place] ?? 0), place + 1, end);
      if (others) return [place, ...others];
    }
    return undefined;
  };
  for (let count = least; count <= Math.min(pieces.length, MOST_TOGETHER); count += 1) {
    const end = Math.min(pieces.length, count > FEW ? MOST_TOGETHER : MOST_FOR_FEW);
    const places = placesOf(count, cents, 0, end);
    if (places) return places.flatMap((place) => pieces[place] ?? []);
  }
  return undefined;
}

export const sumOf = (pieces: readonly Summed[], sign: number) =>
  pieces.reduce((sum, piece) => sum + piece.sign * sign * toCents(piece.open), 0);

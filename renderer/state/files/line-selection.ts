/*
 * Gives line selections one form, smaller line first, so that they can be kept and compared
 * whatever way they were drawn.
 */
import type { SelectedLineRange } from "@pierre/diffs";

/** The range from its first line to its last, however it was drawn. */
export function normalizeSelectedLines(range: SelectedLineRange): SelectedLineRange {
  const { start, end, side, endSide } = range;
  if (start <= end) return range;
  // Without an endSide both ends lie on side: 9 to 3 on "additions" becomes 3 to 9 on "additions",
  // with no endSide.
  const first = endSide ?? side;
  return {
    start: end,
    end: start,
    ...(first && { side: first }),
    ...(side && side !== first && { endSide: side }),
  };
}

export function sameLines(a: SelectedLineRange | null, b: SelectedLineRange | null): boolean {
  if (!a || !b) return a === b;
  const [one, other] = [normalizeSelectedLines(a), normalizeSelectedLines(b)];
  return (["start", "end", "side", "endSide"] as const).every(
    (field) => one[field] === other[field],
  );
}

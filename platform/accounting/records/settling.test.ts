/*
 * Pins the ranking of movements against a partly paid piece, and when money the other way counts
 * for nothing.
 */
import { expect, test } from "vitest";
import { effectOf, sortedByFit } from "./settling";

// 40 equals what was paid, yet follows -500: refunds rank last. The two -60 tie, so 2 days beat
// 186.
test("payments come before refunds, then the nearest amount, then the nearest day", () => {
  const piece = { sign: -1, open: 60, paid: 40, date: "2026-03-10" };
  const amounts = [40, -500, -61, -60, 15, -59.9].map((amount) => ({ amount, date: "2026-03-12" }));
  const late = { amount: -60, date: "2026-09-12" };
  const sorted = sortedByFit([late, ...amounts], (movement) => ({ piece, movement }));
  expect(sorted.map(({ amount }) => amount)).toEqual([-60, -60, -59.9, -61, -500, 40, 15]);
  expect(sorted[1]).toBe(late);
  expect(effectOf({ ...piece, paid: 0 }, 40)).toBeUndefined();
});

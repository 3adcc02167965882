/*
 * Checks which rows are drawn for a scroll position and how much room is kept before and after
 * them, with and without open rows.
 */
import { expect, test } from "vitest";
import { rowWindow } from "./row-window";

const none = new Map<number, number>();

test("only rows around the view are drawn, and the room of the others is kept", () => {
  const heights = { count: 100_000, rowHeight: 32, details: none };
  // The view ends at row 20; 20 + 1 + 12 is 33, rounded up to a multiple of 4: 36.
  expect(rowWindow(heights, 0, 640)).toEqual({ first: 0, end: 36, before: 0, after: 3_198_848 });
  const middle = rowWindow(heights, 1_600_000, 640);
  expect(middle.first).toBeLessThan(50_000);
  expect(middle.end).toBeGreaterThan(50_020);
  expect(middle.end - middle.first).toBeLessThan(60);
  expect(middle.before + (middle.end - middle.first) * 32 + middle.after).toBe(3_200_000);
  expect(rowWindow(heights, 3_200_000, 640)).toMatchObject({ end: 100_000, after: 0 });
});

test("open rows take their room where they stand", () => {
  // The later row comes first here; the result relies on rowWindow sorting them.
  const heights = {
    count: 1000,
    rowHeight: 30,
    details: new Map([
      [500, 9000],
      [100, 3000],
    ]),
  };
  // The view begins inside the details of row 100, then right after them.
  expect(rowWindow(heights, 101 * 30 + 1000, 300).first).toBe(88);
  // 6030 less 3000 of details is 3030, so row 101; 101 - 12 is 89, rounded down to 88.
  const after = rowWindow(heights, 101 * 30 + 3000, 300);
  expect([after.first, after.before]).toEqual([88, 88 * 30]);
  const later = rowWindow(heights, 200 * 30 + 3000, 300);
  expect([later.first, later.before]).toEqual([188, 188 * 30 + 3000]);
  expect(later.before + (later.end - later.first) * 30 + later.after).toBe(1000 * 30 + 12_000);
});

test("a table without rows has nothing to draw", () => {
  // Clamping to the count brings both ends to 0, whatever the scroll position.
  const window = rowWindow({ count: 0, rowHeight: 32, details: none }, 500, 640);
  expect(window).toEqual({ first: 0, end: 0, before: 0, after: 0 });
});

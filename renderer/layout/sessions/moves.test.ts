/*
 * Pins the wrap-around arithmetic of both functions, including the index -1 for a list in which no
 * place is shown.
 */
import { expect, test } from "vitest";
import { nextMatching, stepAround } from "./moves";

test("sessions follow one another around both ends", () => {
  expect([stepAround(3, 2, 1), stepAround(3, 0, -1), stepAround(3, -1, 1)]).toEqual([0, 2, 0]);
  expect(stepAround(3, -1, -1)).toBe(2);
});

test("the nearest unread session is found in either direction, the shown one last", () => {
  const unread =
    (...places: number[]) =>
    (index: number) =>
      places.includes(index);
  expect(nextMatching(5, 3, 1, unread(1, 3))).toBe(1);
  expect(nextMatching(5, 1, -1, unread(1, 3))).toBe(3);
  // Only the start matches, so it is found at the fifth step, after 4, 0, 1 and 2.
  expect(nextMatching(5, 3, 1, unread(3))).toBe(3);
  expect(nextMatching(5, -1, 1, unread(0))).toBe(0);
  expect(nextMatching(5, -1, -1, unread(4))).toBe(4);
  expect(nextMatching(5, 2, 1, unread())).toBeUndefined();
});

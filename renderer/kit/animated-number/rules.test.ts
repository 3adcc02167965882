/*
 * Pins the arithmetic behind the rolling digits and the labels, without a page. A step is a cell
 * among the strip's 30, and its last digit is the digit that shows.
 */
import { expect, test } from "vitest";
import { labelParts, restingStep, rolledStep, shownCount } from "./rules";

test("shows whole numbers from zero", () => {
  expect([-3, Number.NaN, Number.POSITIVE_INFINITY, 2.5, 2.4].map(shownCount)).toEqual([
    0, 0, 0, 3, 2,
  ]);
});

test("digits roll the way that the number counts", () => {
  // From 9 up to 0 is one cell onwards, 19 to 20, rather than nine back.
  expect(rolledStep(19, 9, 0, 1)).toBe(20);
  expect(rolledStep(10, 0, 9, -1)).toBe(9);
  // The whole number went up, so 5 reaches 3 by way of 9 and 0: eight cells, 15 to 23.
  expect(rolledStep(15, 5, 3, 1)).toBe(23);
  expect(rolledStep(15, 5, 5, -1)).toBe(15);
});

test("rolls that add up never leave the strip", () => {
  for (const direction of [1, -1] as const) {
    let [step, digit] = [restingStep(0), 0];
    for (let count = 0; count < 200; count++) {
      // Seven more each time means 7 cells up or 3 down. Going up from 10 gives 17, then 24; 31
      // would be past the end, so the roll starts again from 14 and lands on 21.
      const next = (digit + 7) % 10;
      step = rolledStep(step, digit, next, direction);
      digit = next;
      expect([step >= 0 && step < 30, step % 10]).toEqual([true, digit]);
    }
  }
});

test("of a label only what differs in the plural stands alone", () => {
  const parts = (count: number, one: string, other: string) => {
    const { before, stem, tail } = labelParts(count, one, other);
    return [before, stem, tail];
  };
  const [one, other] = ["{{count}} read", "{{ count }} reads"];
  // 1.4 and 0.6 both round to 1 and take the singular; 0 takes the plural.
  expect([1.4, 0.6, 0, 2].map((count) => parts(count, one, other)[2])).toEqual(["", "", "s", "s"]);
  expect(parts(2, one, other)).toEqual(["", " read", "s"]);
  // "cheval" and "chevaux" share only "cheva", which is neither word in full, so the word is
  // swapped whole.
  expect(parts(1, "{{count}} cheval", "{{count}} chevaux")).toEqual(["", " cheval", ""]);
  expect(parts(3, "Un seul : {{count}}", "En tout : {{count}}")).toEqual(["En tout : ", "", ""]);
  expect(parts(5, "pièces", "pièces")).toEqual(["", "pièces", ""]);
});

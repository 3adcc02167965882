/*
 * Holds evensOut to changes that cancel each other, to a lone sale, and to a box that it doesn't
 * accept.
 */
import { expect, test } from "vitest";
import { evensOut } from "./evens-out";

test.each([
  [
    "sales and what was taken back of them",
    {
      A1_BASE_HT: 500,
      "08_TAXE": 100,
      "16_TAXE": 100,
      B5_BASE_HT: 500,
      "21_TAXE": 100,
      "23_TAXE": 100,
    },
    true,
  ],
  ["a sale", { A1_BASE_HT: 500, "08_TAXE": 100, "16_TAXE": 100 }, false],
  [
    "what was taken for a charge and is equipment, whose VAT has an account of its own",
    { "19_TAXE": 180, "20_TAXE": -180 },
    false,
  ],
] as const)("a return is right again with %s: %j", (_, changed, isRight) => {
  // Box 19 is none of the gross boxes, so the last case fails though its sum is 0.
  const boxes = Object.entries(changed).map(([box, by]) => ({ box, by }));
  expect(evensOut("CA3", boxes)).toBe(isRight);
});

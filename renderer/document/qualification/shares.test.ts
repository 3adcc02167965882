import { expect, test } from "vitest";
import { percentOf, shares } from "./shares";

const known = { deductible_amount: 1008, non_deductible_amount: 192 };

test.each([
  ["80", {}, 120.15, 96.12, 24.03],
  ["33,3", {}, 100, 33.3, 66.7],
  ["", {}, 10, 0, 10],
  // Home office and postage on one bill: one rate for all would be wrong.
  ["20", { parts: [{}] }, 1200, 1008, 192],
  [undefined, {}, 1200, 1008, 192],
])("%s %% of a purchase", (rate, more, amount, deductible, rest) => {
  expect(shares({ amount }, { ...known, ...(more as object) }, rate)).toEqual({ deductible, rest });
});

test("rates are told as parts of one or in percent", () => {
  expect([0.005, 0.01, 0.8, 1, 80, 12.5].map(percentOf)).toEqual([0.5, 1, 80, 100, 80, 12.5]);
});

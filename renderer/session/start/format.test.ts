/*
 * Pins the texts of amounts, due dates and other income where they change: at a unit's edge, at
 * zero, today and for missing values.
 */
import { expect, test } from "vitest";
import { dueDistanceLabel, formatCompactAmount, formatDueDistance, otherIncome } from "./format";

test.each([
  [undefined, "—"],
  [0, "0 €"],
  [-0.4, "0 €"],
  [-12.6, "−13 €"],
  [412_640, "412,6 k€"],
  [999_949, "999,9 k€"],
  [999_960, "1 M€"],
  [-1_250_000, "−1,3 M€"],
])("%s reads %s", (value, text) => {
  // The formatter puts no-break spaces into its text; plain ones let the table be typed and read.
  expect(formatCompactAmount(value).replace(/\s/g, " ")).toBe(text);
});

test.each([
  ["2026-11-12", "auj.", "Prochaine échéance"],
  ["2026-11-21", "9 j", "Prochaine échéance"],
  ["2026-11-10", "2 j", "Échéance dépassée"],
  ["2027-05-31", "200 j", "Prochaine échéance"],
  [undefined, "—", "Prochaine échéance"],
])("%s is due in %s", (day, distance, label) => {
  const today = "2026-11-12";
  // The distance carries no sign: two days late reads "2 j", and the label alone tells that it has
  // passed.
  expect([formatDueDistance(day, today), dueDistanceLabel(day, today)]).toEqual([distance, label]);
});

test.each([
  [{ revenue: 0, expenses: 11_800, result: -8_800 }, "3 k€"],
  // Two euros of interest change nothing of what is shown.
  [{ revenue: 20_000, expenses: 12_000, result: 8_002 }, undefined],
  [{ revenue: null, expenses: null, result: null }, undefined],
])("%o has %s beside its sales", (figures, income) => {
  // In the first row, -8 800 less (0 - 11 800) leaves 3 000.
  expect(otherIncome(figures)?.replace(/\s/g, " ")).toBe(income);
});

/*
 * Checks how figures are written, coloured and picked out of rows, with each case giving an input
 * and the expected result. The picking cases share one small table and override only the place.
 */
import { expect, test } from "vitest";
import { formatMetricValue, resolveMdxMetricValue, toneOfFigure } from "./figures";

test.each([
  [1234.56, "euro", "1 235 €"],
  [-0.2, "euro", "0 €"],
  [-1240, "euro", "\u22121 240 €"],
  ["0.256", "percent", "25,6 %"],
  [1234.5678, undefined, "1 234,568"],
  ["à jour", "euro", "à jour"],
  [null, "euro", "—"],
])("%s as %s reads %s", (value, format, text) => {
  // French number formats use no-break spaces of several kinds, so they become plain ones before
  // the comparison.
  expect(formatMetricValue(value, format).replace(/\s/g, " ")).toBe(text);
});

test("a figure's colour follows its sign when it is asked to", () => {
  const tones = [
    ["auto", 0],
    ["auto", -1],
    ["auto", "x"],
    ["danger", 5],
    ["rose", 5],
  ] as const;
  expect(tones.map(([color, value]) => toneOfFigure(color, value))).toEqual([
    "success",
    "critical",
    undefined,
    "critical",
    undefined,
  ]);
});

/**
 * One row is enough: column "b" holds null, which must count as found, while "-1" fails the digits
 * check before any row is looked up.
 */
const columns = ["a", "b"];
const rows = [[1, null]];
test.each([
  [{ value: "b" }, { resolved: true, value: null }],
  [{ value: "c" }, { reason: "missing-column" }],
  [{ value: "a", rows: [] }, { reason: "missing-row" }],
  [{ value: "a", rows: undefined }, { reason: "missing-source" }],
  [
    { value: "b", row: "0", col: "0" },
    { resolved: true, value: 1 },
  ],
  [{ value: "a", row: "0", col: "2" }, { reason: "missing-cell" }],
  [{ value: "a", row: "-1", col: "0" }, { reason: "missing-cell" }],
])("the value of %o", (place, found) => {
  expect(resolveMdxMetricValue({ columns, rows, ...place })).toMatchObject(found);
});

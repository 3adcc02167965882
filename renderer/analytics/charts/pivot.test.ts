/*
 * Checks pivotOf on a handful of rows, summed and averaged, and with a column that doesn't exist.
 */
import { expect, test } from "vitest";
import { pivotOf } from "./pivot";

const columns = ["sens", "mois", "montant"];
/**
 * "B" and "févr." come first, so sorting by name would fail. The last row has an empty key, and
 * its "x" counts as 0.
 */
const rows = [
  ["B", "févr.", 10],
  ["A", "janv.", 5],
  ["B", "janv.", 2],
  ["B", "févr.", 20],
  [null, "janv.", "x"],
];
const attributes = { rows: "sens", columns: "mois", values: "montant" };

// B has 10 and 20 in "févr.": 30 summed, 15 averaged. The averaged total adds the averages, 15 + 2
// = 17.
test.each([
  [
    "sum",
    [
      ["B", [30, 2], 32],
      ["A", [0, 5], 5],
      ["", [0, 0], 0],
    ],
  ],
  [
    "avg",
    [
      ["B", [15, 2], 17],
      ["A", [0, 5], 5],
      ["", [0, 0], 0],
    ],
  ],
])("rows are laid out as they come, by %s", (agg, expected) => {
  const pivot = pivotOf({ ...attributes, agg }, columns, rows);
  expect(pivot.columns).toEqual(["févr.", "janv."]);
  expect(pivot.rows.map(({ key, values, total }) => [key, values, total])).toEqual(expected);
});

test("a column that isn't there gives no table", () => {
  expect(pivotOf({ ...attributes, values: "tva" }, columns, rows)).toEqual({
    columns: [],
    rows: [],
  });
});

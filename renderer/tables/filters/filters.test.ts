/*
 * Checks on small arrays which rows the filters keep and which options a column offers. The table
 * of cases works on bare cells, which `kept` wraps into rows of one column; the tests after it use
 * whole rows, for several columns at once or for a column with a format.
 */
import { expect, test } from "vitest";
import {
  applyColumnFilters,
  buildAutoOptions,
  type ColumnFilterValue,
  isFilterActive,
} from "./filters";

/**
 * No column is described here, so a select filter compares with the plain text of the cell.
 */
const kept = (cells: unknown[], filter: ColumnFilterValue) =>
  applyColumnFilters(
    cells.map((cell) => ({ cell })),
    { cell: filter },
  ).map(({ cell }) => cell);

/**
 * Each list ends with a missing cell, which no case may keep. "12.5 €" is read as 12.5, and "abc"
 * is not a number and so fails any bound.
 */
const cells = {
  text: ["xABCy", "é", "a b", null, undefined],
  number: [-5, 0, 12.5, "12.5 €", "abc", null],
  date: ["2024-03-15", "2024-03-31", "2024-03-31T10:00:00", "2024-04-01", null],
};

// Each case gives its name, the cells, the filter and the cells kept. Zero counts as a bound that
// is set, yet belongs to neither sign; 1 and "1" have the same text, so one choice keeps both.
test.each<[string, unknown[], ColumnFilterValue, unknown[]]>([
  ["text, whatever its case", cells.text, { type: "text", value: "abc" }, ["xABCy"]],
  ["text with its accents", cells.text, { type: "text", value: "e" }, []],
  ["text with its blanks", cells.text, { type: "text", value: "a " }, ["a b"]],
  ["zero as a bound", cells.number, { type: "number", min: 0, max: 0 }, [0]],
  ["a bound on written amounts", cells.number, { type: "number", min: 12 }, [12.5, "12.5 €"]],
  ["what comes in", cells.number, { type: "number", sign: "positive" }, [12.5, "12.5 €"]],
  ["what goes out", cells.number, { type: "number", sign: "negative" }, [-5]],
  ["a month", cells.date, { type: "date", months: new Set(["2024-04"]) }, ["2024-04-01"]],
  [
    "a range with both its days",
    cells.date,
    { type: "date", from: "2024-03-16", to: "2024-03-31" },
    ["2024-03-31"],
  ],
  ["values", [1, "1", 2, null], { type: "select", selected: new Set(["1"]) }, [1, "1"]],
])("a filter keeps %s", (_, given, filter, expected) => {
  expect(kept(given, filter)).toEqual(expected);
});

test("columns filter together, and one with labels by its labels", () => {
  const rows = [
    { state: "PAID", amount: 10 },
    { state: "PAID", amount: 99 },
    { state: "OPEN", amount: 10 },
    { state: "DRAFT", amount: 10 },
  ];
  const labels: Record<string, string> = { PAID: "Payée", OPEN: "À payer" };
  // Gives undefined for DRAFT, which therefore has no label.
  const format = (value: unknown) => labels[String(value)];
  const columns = [{ key: "state", filter: { type: "select-auto", format } as const }];
  const found = applyColumnFilters(
    rows,
    {
      state: { type: "select", selected: new Set(["Payée", "DRAFT"]) },
      amount: { type: "number", max: 50 },
    },
    columns,
  );
  // The second row passes by its state but 99 exceeds 50, the third has a label not chosen, and
  // the fourth fails because choosing the raw "DRAFT" does not match a cell without a label.
  expect(found).toEqual([rows[0]]);
  const states = rows.map((row) => row.state);
  expect(buildAutoOptions(states, format).map(([key]) => key)).toEqual(["À payer", "Payée"]);
});

test("rows without a value are found by the label that their column gives them", () => {
  const rows = [{ rate: 20 }, { rate: null }, {}];
  // Null and a missing field both get a label here. Without a format, such rows would be dropped
  // before their label was asked for.
  const format = (rate: unknown) => (rate ? `${rate} %` : "Sans TVA");
  const columns = [{ key: "rate", filter: { type: "select-auto", format } as const }];
  const filter: ColumnFilterValue = { type: "select", selected: new Set(["Sans TVA"]) };
  expect(applyColumnFilters(rows, { rate: filter }, columns)).toEqual([{ rate: null }, {}]);
});

test("filters that ask for nothing give back the list itself", () => {
  const rows = [{ a: 1 }];
  // One filter of each kind, present but empty.
  const idle: ColumnFilterValue[] = [
    { type: "text", value: "  " },
    { type: "number" },
    { type: "date", months: new Set() },
    { type: "select", selected: new Set() },
  ];
  expect(idle.map(isFilterActive)).toEqual([false, false, false, false]);
  // `toBe` asks for the same array and not an equal copy, so idle filters cost no new list.
  for (const filter of idle) expect(applyColumnFilters(rows, { a: filter })).toBe(rows);
  expect(isFilterActive({ type: "number", min: 0 })).toBe(true);
});

test("the values of a column are offered once each, in alphabetical order", () => {
  // The empty text and null give no option, and the repeated "pain" gives one. "Pain" stays apart,
  // as only identical labels are merged.
  const labels = buildAutoOptions(["pain", "Épicerie", "", null, "Pain", "pain", 7]);
  expect(labels.map(([key]) => key)).toEqual(["7", "Épicerie", "pain", "Pain"]);
});

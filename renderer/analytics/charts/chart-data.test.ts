/*
 * Checks how a chart's attributes and the source around it become labels and series, and how a
 * cascade's bars are placed. Each row of the table gives the attributes and the whole result
 * expected.
 */
import { expect, test } from "vitest";
import { type ChartAttributes, cascade, chartFigures } from "./chart-data";

/**
 * The cells cover the ways to a number: "7.5" is parsed, while null and "40,5", with its comma,
 * both count as 0.
 */
const source = {
  columns: ["mois", "ca", "charges"],
  rows: [
    ["2026-01", 100, "40,5"],
    [null, "7.5", null],
  ],
};
const labels = ["01/2026", ""];
const ca = { label: "ca", data: [100, 7.5], chartType: undefined };

test.each<[string, ChartAttributes, object]>([
  ["the first two columns", {}, { labels, series: [ca] }],
  [
    "columns by name, with their kinds",
    { x: "mois", y: "ca, charges:line,", label: "unused" },
    { labels, series: [ca, { label: "charges", data: [0, 0], chartType: "line" }] },
  ],
  ["a name of its own", { label: "Ventes" }, { labels, series: [{ ...ca, label: "Ventes" }] }],
  [
    "columns that aren't there",
    { x: "jour", y: "tva" },
    { labels: ["", ""], series: [{ ...ca, label: "tva", data: [] }] },
  ],
  [
    "figures written in the view",
    { labels: '["A"]', datasets: '[{"label":"B","data":["3"],"stack":"s"}]' },
    { labels: ["A"], series: [{ label: "B", data: [3], stack: "s" }] },
  ],
  ["figures that can't be read", { labels: "[", datasets: "[]" }, { labels: [], series: [] }],
])("a chart reads %s", (_, attributes, expected) => {
  expect(chartFigures(attributes, source)).toEqual(expected);
});

// The running total goes 100, 70, 120; each pair holds the totals before and after a value, the
// lower first.
test("a cascade ends at the total", () => {
  expect(cascade([100, -30, 50])).toEqual([
    [0, 100],
    [70, 100],
    [70, 120],
  ]);
});

/*
 * Checks the arithmetic that shares out a table's width, without drawing a table: columns and
 * widths go in as arrays in the same order, and widths in pixels come out. The minimum and shrink
 * priority of single columns come first, as the fitting cases build on them. Then come fitting
 * without and with locked columns, and last the tables that scroll sideways.
 */
import { expect, test } from "vitest";
import {
  columnShrinkPriority,
  fitColumnWidths,
  fitColumnWidthsWithLocks,
  longestAmount,
  minColumnWidth,
  widthsInSight,
} from "./column-widths";
import { type ColumnShape, labelLines } from "./columns";

// Names count by whole words, so "updated" isn't a date although it contains one. Being numeric
// outranks growing, hence 112 for the last case, and `__actions` isn't numeric despite its
// alignment. A `__row` width is taken as it is, even below the usual 56.
test.each<[ColumnShape, minWidth: number, priority: number]>([
  [{ key: "due", label: "Date d'échéance" }, 124, 3],
  [{ key: "updated", label: "Mis à jour" }, 56, 1],
  [{ key: "montant_ttc", label: "" }, 112, 3],
  [{ key: "rate", label: "Taux", class: "faint tabular-nums" }, 112, 3],
  [{ key: "code", label: "Code", align: "right" }, 112, 3],
  [{ key: "__actions", label: "", align: "right" }, 56, 1],
  [{ key: "__row", label: "#", width: 40, align: "right" }, 40, 1],
  [{ key: "__row", label: "#", width: 80 }, 80, 1],
  [{ key: "state", label: "Statut" }, 88, 2],
  [{ key: "label", label: "Libellé", grow: true }, 96, 0],
  [{ key: "amount", label: "Montant", grow: true }, 112, 3],
])("%j may be %d px narrow", (column, minWidth, priority) => {
  expect([minColumnWidth(column), columnShrinkPriority(column)]).toEqual([minWidth, priority]);
});

const columns: ColumnShape[] = [
  { key: "a", label: "A" },
  { key: "b", label: "Libellé", grow: true },
  { key: "c", label: "Montant", align: "right" },
];
/**
 * Without a measure the first column falls back to 150, so the three prefer 150, 300 and 160, or
 * 610 together.
 */
const measured = [undefined, 300, 160];

// At 400 there are 210 too many: the text gives 60 down to 240, then 144 down to its minimum of
// 96, and the first column the last 6. At 250 even the minimums, 264 together, don't fit and are
// used as they are.
test.each([
  [600, 0, [150, 290, 160]],
  [400, 0, [144, 96, 160]],
  [900, 24, [150, 566, 160]],
  [250, 0, [56, 96, 112]],
  [0, 0, [150, 300, 160]],
])("in %d px of which %d are reserved", (container, reserved, expected) => {
  expect(fitColumnWidths(columns, measured, container, reserved)).toEqual(expected);
});

test("amounts give up what their cells don't need before a text is cut", () => {
  const ledger: ColumnShape[] = [
    { key: "code", label: "Compte" },
    { key: "debit", label: "Débit", needed: 95 },
    { key: "credit", label: "Crédit", needed: 130 },
  ];
  // The preferred widths make 355. At 320 the excess of 35 is split by room, 45 against 10, so
  // debit gives about 28.6 and credit 6.4 before rounding down. At 290 both give all 55, and the
  // account column the other 10.
  const widthsIn = (width: number) => fitColumnWidths(ledger, [75, 140, 140], width, 0);
  expect([widthsIn(320), widthsIn(290), widthsIn(240)]).toEqual([
    [75, 111, 133],
    [65, 95, 130],
    [56, 95, 130],
  ]);
});

test("days and tags keep what their cells need, and a name takes the rest", () => {
  const open: ColumnShape[] = [
    { key: "doc_date", label: "Date", needed: 98 },
    { key: "state", label: "Statut", tag: true, needed: 130 },
    { key: "client", label: "Client", grow: true },
  ];
  // At 440 the excess is 64: date and tag give 26 and 10, and the name the remaining 28.
  const widthsIn = (width: number) => fitColumnWidths(open, [124, 140, 240], width, 0);
  expect([widthsIn(440), widthsIn(300)]).toEqual([
    [98, 130, 212],
    [98, 130, 96],
  ]);
});

test("the longest amount is the highest or the lowest, or a text", () => {
  // The lowest number is written "−1 234,50", nine signs with its minus and space. Null is
  // skipped.
  const rows = [{ a: 5, b: "12,50 €" }, { a: -1234.5, b: null }, { a: 99 }];
  expect([longestAmount(rows, "a"), longestAmount(rows, "b")]).toEqual([9, 7]);
});

// A lock is rounded down and raised to the column's minimum, so 10 becomes 112 and leaves 488 for
// the others: 150, and 338 for the growing one. Locks for an index without a column, or that
// aren't finite, are ignored.
test.each<[string, number, [number, number][], number[]]>([
  ["the growing column locked: the rest stays empty", 900, [[1, 200]], [150, 200, 160]],
  ["locks fill the table: the others keep what they prefer", 600, [[1, 700]], [150, 700, 160]],
  ["a few pixels remain: the others are as narrow as may be", 600, [[1, 560]], [56, 560, 112]],
  ["never below the minimum", 600, [[2, 10]], [150, 338, 112]],
  ["width unknown", 0, [[0, 80.7]], [80, 300, 160]],
  [
    "locks that mean no column",
    600,
    [
      [7, 80],
      [0, Number.NaN],
    ],
    [150, 290, 160],
  ],
])("%s", (_, container, locks, expected) => {
  expect(fitColumnWidthsWithLocks(columns, measured, container, 0, new Map(locks))).toEqual(
    expected,
  );
});

test.each([
  ["Montant non rapproché", ["Montant non", "rapproché"]],
  ["À comptabiliser", ["À comptabiliser"]],
  ["61-90 j", ["61-90 j"]],
  ["Amortissement", ["Amortissement"]],
])("the head %s stands on %j", (label, lines) => {
  expect(labelLines(label)).toEqual(lines);
});

test("columns end where the kept one begins, so that no digits peek out before its own", () => {
  const table = [
    { key: "name", label: "Nom", grow: true },
    { key: "city", label: "Ville" },
    { key: "sales", label: "Ventes" },
    { key: "balance", label: "Solde", kept: true },
  ];
  // The kept column takes 100 of the 400. Name and city fit into the other 300 and leave 80, sales
  // doesn't. Less 8 for the fade that is 72: the name takes the 20 it wants, and both share the
  // other 52.
  const measures = { wanted: [140, 100, 150, 100], needed: [90, 100, 150, 100] };
  const widths = widthsInSight(table, [120, 100, 150, 100], measures, 400);
  expect(widths).toEqual([166, 126, 150, 100]);
});

test("what follows the last column in sight is hidden whole: a part of a number is another one", () => {
  // The name is first narrowed to the 90 it needs. Number and name then leave 90, too little for
  // the delay's 98, so the name takes that room back and ends at the edge, 100 + 180 = 280.
  const widths = widthsInSight(
    [
      { key: "number", label: "Numéro" },
      { key: "name", label: "Client", grow: true },
      { key: "delay", label: "Retard", align: "right" },
    ],
    [100, 120, 98],
    { wanted: [100, 400, 98], needed: [100, 90, 98] },
    280,
  );
  expect(widths).toEqual([100, 180, 98]);
});

test("a text out of sight has the width that it likes, so that it makes no row higher", () => {
  const widths = widthsInSight(
    [
      { key: "date", label: "Date" },
      { key: "amount", label: "Montant", align: "right" },
      { key: "name", label: "Client", grow: true },
    ],
    [100, 98, 120],
    { wanted: [100, 98, 230], needed: [100, 98, 90] },
    220,
  );
  // Date and amount leave 22, too little for the name. Out of sight it gets the 230 it wants,
  // which is under the cap of 240, rather than its readable 120.
  expect(widths[2]).toBe(230);
});

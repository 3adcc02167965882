/*
 * Checks how source cells become the rows of a printed form and how options then thin them out.
 * formOf makes a form from short cell tuples, and written turns a row into one string, so an
 * expected form reads as a list of lines. The first table covers grouping: tens, parts, headings,
 * footnotes, columns and repeats. The later tests cover box codes and applyFormOptions, whose rows
 * are mostly compared in the same written form.
 */
import { expect, test } from "vitest";
import { applyFormOptions, type FormAttributes, formOptions } from "./form-options";
import { columnsOf, type FormRow } from "./rows";
import { formOf, type MadeCell } from "./testing";

/** "# Title", "| A | B" for columns, "Line A 1 B 2" with its parts after "+". */
function written(row: FormRow): string {
  // Depth 0 gives one hash and depth 1 gives two, so the level of a heading is compared too.
  if (row.kind === "heading") return `${"#".repeat(row.depth + 1)} ${row.label}`;
  if (row.kind === "columns") return `| ${row.columns.join(" | ")}`;
  const cells = columnsOf(row).map((column) => `${column} ${row.cells[column]?.amount}`);
  const parts = row.parts.map(({ label, column, amount }) => `+ ${label} ${column} ${amount}`);
  // The number goes in square brackets, apart from a "(1)" that the label itself may hold.
  const mark = row.footnote ? [`[${row.footnote}]`] : [];
  return [...mark, row.label, ...cells, ...parts].join(" ");
}

/**
 * The links go in as JSON text, which readLinks parses. The ref must be the cell_ref of a cell in
 * another line to have an effect.
 */
const contained = (ref: string) => ({ cross_refs: JSON.stringify({ contained_in: ref }) });
const repeated = (links: object) => ({ cross_refs: JSON.stringify(links) });

// The second value of a cell is its display order, whose tens decide about lines: 121 and 125 both
// give 12 and join, while 130 gives 13 and starts a new line of the same label.
test.each<[string, MadeCell[], string[]]>([
  [
    "cells of one label and one ten are a line",
    [
      ["Ventes", 121, "TAXE", 2],
      ["Ventes", 125, "BASE_HT", 1],
      ["Ventes", 130, "BASE_HT", 3],
    ],
    ["| BASE_HT | TAXE", "Ventes TAXE 2 BASE_HT 1", "| BASE_HT", "Ventes BASE_HT 3"],
  ],
  [
    "a part stands below its whole, also when that comes later; a part of a part stays a line",
    [
      ["Dont export", 10, "N", 1, contained("whole")],
      ["Ventes", 20, "N", 5, { cell_ref: "whole" }],
      ["Dont Chine", 30, "N", 1, { cell_ref: "part", ...contained("whole") }],
      ["Dont thé", 40, "N", 1, contained("part")],
    ],
    ["| N", "Ventes N 5 + Dont export N 1 + Dont Chine N 1", "Dont thé N 1"],
  ],
  [
    "headings without a line and echoes go",
    [
      ["Actif", 10],
      ["ACTIF", 20, null, null, { depth: 1 }],
      ["Caisse", 30, "N", 1],
      ["Vide", 40, null, null, { depth: 1 }],
      ["Passif", 50],
    ],
    ["# Actif", "| N", "Caisse N 1"],
  ],
  [
    "footnotes take their own number or the next one, until a heading of the same level",
    [
      ["Renvois", 10, null, null, { depth: 1 }],
      ["(1) Dont un", 20, "N", 1],
      ["Dont deux", 30, "N", 1],
      ["(6 bis) Dont trois", 40, "N", 1],
      ["Suite", 50, null, null, { depth: 1 }],
      ["Ligne", 60, "N", 1],
    ],
    [
      ...["## Renvois", "| N", "[1] (1) Dont un N 1", "[1] Dont deux N 1"],
      ...["[6bis] (6 bis) Dont trois N 1", "## Suite", "| N", "Ligne N 1"],
    ],
  ],
  [
    "an amount without a column of its own stands under this year's",
    [
      ["Capital", 10, "NET_N", 1],
      ["Réserves", 20, "SINGLE", 2],
    ],
    ["| NET_N", "Capital NET_N 1", "Réserves NET_N 2"],
  ],
  [
    "a heading that only repeats its line under grouped columns is folded into it",
    [
      ["Total des créances", 10, null, null, { depth: 1 }],
      ["Total créances (5)", 20, "N", 1, { column_group: "Exercice N" }],
    ],
    ["| N", "Total des créances (5) N 1"],
  ],
  [
    "lines that are printed several times, as a block and alone; the books fill the first",
    [
      ["Nom", 10, "N", 1, repeated({ repeatable_count: 2, repeatable_group: "a" })],
      ["Parts", 20, "N", 2, repeated({ repeatable_count: 2, repeatable_group: "a" })],
      ["Bien", 30, "N", 3, repeated({ repeatable_count: "2", repeatable_start: 4 })],
    ],
    ["| N", "Nom N 1", "Parts N 2", "Nom N 0", "Parts N 0", "Bien 4 N 3", "Bien 5 N 0"],
  ],
])("%s", (_, cells, rows) => {
  expect(formOf(...cells).rows.map(written)).toEqual(rows);
});

// boxOfRef takes "08" from "08_BASE_HT" but doesn't match the ending of "08_TVA", hence the null.
// The third cell has a pdf_code, which goes before its ref.
test("a box is named by its own code, else by the one that base and tax share", () => {
  const codes = formOf(
    ["Taux", 10, "BASE_HT", 1, { cell_ref: "08_BASE_HT" }],
    ["Taux", 11, "TAXE", 1, { cell_ref: "08_TVA" }],
    ["Taux", 12, "N", 1, { cell_ref: "x", pdf_code: "09" }],
  ).rows.flatMap((row) => (row.kind === "line" ? Object.values(row.cells) : []));
  expect(codes.map(({ code }) => code)).toEqual(["08", null, "09"]);
});

/**
 * Primes has 0 this year and 3 the year before, while Achats has 0 and no former amount. So hiding
 * empty lines drops both when filing, but Achats alone when the years are compared.
 */
const books = [
  ["Produits", 10],
  ["Ventes", 20, "N", 5, { amount_n1: 4 }],
  ["Primes", 30, "N", 0, { amount_n1: 3 }],
  ["Charges", 40],
  ["Achats", 50, "N", 0],
  ["Total", 60, "N", 5],
] satisfies MadeCell[];

test.each<[string, FormAttributes, string[]]>([
  [
    "to be filed",
    {},
    [
      ...["# Produits", "| N", "Ventes N 5", "Primes N 0"],
      ...["# Charges", "| N", "Achats N 0", "Total N 5"],
    ],
  ],
  // The total sums what stands further up: the empty title above it says nothing of it.
  [
    "without empty lines",
    { hideEmpty: "" },
    ["# Produits", "| N", "Ventes N 5", "| N", "Total N 5"],
  ],
  [
    "compared with the year before",
    { intent: "analysis", hideEmpty: "oui" },
    [
      ...["# Produits", "| N | N_N1", "Ventes N 5 N_N1 4", "Primes N 0 N_N1 3"],
      ...["| N", "Total N 5"],
    ],
  ],
])("a form %s", (_, attributes, rows) => {
  expect(applyFormOptions(formOf(...books), formOptions(attributes)).rows.map(written)).toEqual(
    rows,
  );
});

test("a rate alone on its line is filled in; beside an amount it is printed anyway", () => {
  const rate = { cross_refs: '{"value_unit": "percent"}' };
  // Orders 20 and 21 put the rate of 20 and the tax of 0 into one line. The rate doesn't count
  // there, so that line goes, while the 80 that stands alone keeps its own.
  const form = formOf(
    ["Coefficient", 10, "TAXE", 80, rate],
    ["Taux normal", 20, "TAUX", 20, rate],
    ["Taux normal", 21, "TAXE", 0],
  );
  const rows = applyFormOptions(form, formOptions({ hideEmpty: true })).rows;
  expect(rows.map(written)).toEqual(["| TAXE", "Coefficient TAXE 80"]);
});

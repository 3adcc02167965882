/*
 * Draws made-up forms as lines of text and compares them with the expected drawing, so that a case
 * reads much like the form itself. The cells pass through formOf, toFormBlocks, findBlocks and
 * toPanels in that order, and drawn writes down what comes out. One table of cases covers how
 * blocks are cut, joined and renamed, the other what a search leaves of them and how many lines
 * countLines finds there.
 */
import { expect, test } from "vitest";
import { toFormBlocks } from "./blocks";
import { toPanels } from "./panels";
import { formOf, type MadeCell } from "./testing";
import { countLines, findBlocks } from "./visible-blocks";

/** Panels as text: titles and column heads above the lines, crossed boxes as "x". */
function drawn(cells: readonly MadeCell[], search = ""): string[] {
  const blocks = findBlocks(toFormBlocks(formOf(...cells).rows), search);
  // Heads start with "=", headings with "-", lines with their label. A footnote gets no columns
  // here, so its amount is not drawn: "(1) Dont un" stands without its 1. An untitled head would
  // have two spaces after the "=", and the replace takes one out.
  return toPanels(blocks).flatMap(({ heads, block }) => [
    ...heads.map(({ title, spans, columns }) =>
      [
        `= ${title?.label ?? ""}`,
        ...(spans?.map(({ label, span }) => `${label ?? ""}×${span}`) ?? []),
        ...(columns ?? []),
      ]
        .join(" | ")
        .replace("  ", " "),
    ),
    ...(block.kind === "footnotes" ? block.lines : block.rows).map((row) =>
      row.kind === "heading"
        ? `- ${row.label}`
        : [
            row.label,
            ...(block.kind === "table" ? block.columns : []).flatMap((column) => {
              const cell = row.cells[column];
              return cell ? [cell.isNotApplicable ? "x" : cell.amount] : [];
            }),
          ].join(" "),
    ),
  ]);
}

const deeper = { depth: 1 };

/**
 * Biens and Services have TAXE alone, so they join the table of BASE_HT and TAXE and get a cross
 * for BASE_HT. Néant has no column and stays bare.
 */
const vat: MadeCell[] = [
  ["Décompte", 10],
  ["TVA brute", 20, null, null, deeper],
  ["Taux normal", 30, "BASE_HT", 100],
  ["Taux normal", 31, "TAXE", 20],
  ["TVA déductible", 40, null, null, deeper],
  ["Biens", 50, "TAXE", 8],
  ["Néant", 60, "CHECKBOX", 0],
  ["Services", 70, "TAXE", 2],
];

test.each<[string, MadeCell[], string[]]>([
  [
    "a table goes on across titles while it has room for the columns; a cross parts nothing",
    vat,
    [
      ...["= Décompte", "= TVA brute | BASE_HT | TAXE", "Taux normal 100 20"],
      ...["- TVA déductible", "Biens x 8", "Néant", "Services x 2"],
    ],
  ],
  [
    "another part of the form begins with columns of its own",
    [
      ["Actif", 10],
      ["Stocks", 20, "BRUT", 1],
      ["Stocks", 21, "NET_N", 1],
      ["Passif", 30],
      ["Capital", 40, "NET_N", 1],
    ],
    ["= Actif | BRUT | NET_N", "Stocks 1 1", "= Passif | NET_N", "Capital 1"],
  ],
  [
    "groups of columns stand one title above their columns",
    [
      ["Immobilisations", 10],
      ["Corporelles", 20, null, null, deeper],
      ["Terrains", 30, "DEBUT", 1, { column_group: "Valeur" }],
      ["Terrains", 31, "FIN", 2, { column_group: "Valeur" }],
    ],
    ["= Immobilisations | Valeur×2", "= Corporelles | DEBUT | FIN", "Terrains 1 2"],
  ],
  [
    "a title over its total alone is part of that line; footnotes come last",
    [
      ["Renvois", 10],
      ["(1) Dont un", 20, "N", 1],
      ["Quotes-parts", 30],
      ["Total à reporter", 40, "N", 3],
    ],
    ["= | N", "Quotes-parts — Total à reporter 3", "= Renvois", "(1) Dont un"],
  ],
])("%s", (_, cells, panels) => {
  expect(drawn(cells)).toEqual(panels);
});

test.each([
  ["DEDUCTIBLE", ["= Décompte | BASE_HT | TAXE", "- TVA déductible"]],
  ["biens", ["= Décompte | BASE_HT | TAXE", "- TVA déductible", "Biens x 8"]],
  ["décompte", []],
])("a search for %s finds lines and headings of tables, below their titles", (search, rows) => {
  // At depth 2 TVA brute is a heading inside the table and no longer a title, so the head over the
  // columns is Décompte.
  const cells = vat.map(
    (cell): MadeCell =>
      cell[0] === "TVA brute" ? ["TVA brute", 20, null, null, { depth: 2 }] : cell,
  );
  expect(drawn(cells, search)).toEqual(rows);
  // Only lines count, and \w matches neither "=" nor "-". A search for biens draws three rows and
  // counts 1.
  expect(countLines(findBlocks(toFormBlocks(formOf(...cells).rows), search))).toBe(
    rows.filter((row) => /^\w/.test(row)).length,
  );
});

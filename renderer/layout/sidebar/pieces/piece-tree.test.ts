/*
 * Checks how rows of the pieces query become a tree of folders and a text to search, with one set
 * of rows for both.
 */
import { expect, test } from "vitest";
import { buildPieceTree, readPieces } from "./piece-tree";

/**
 * Of these seven rows, the last has no path and yields no piece, and the loose one is read but
 * finds no folder: the tree counts 2 + 3 = 5.
 */
const rows = [
  ["/books/pieces/2024/12/FACTURE_FOURNISSEUR/F-9.pdf", "F-9.pdf", "FACTURE_FOURNISSEUR", null],
  ["pieces/2024/12/FEC_IMPORT_MANIFEST/a.txt", "a.txt", "FEC_IMPORT_MANIFEST", "2024-12-31"],
  ["pieces\\2025\\03\\AVIS_FISCAL\\avis.pdf", "", "AVIS_FISCAL", "2025-03-02"],
  {
    storage_url: "pieces/2025/01/RELEVE_BANCAIRE/r.csv",
    nature: "RELEVE_BANCAIRE",
    navigator_date: "2025-02-28",
  },
  ["pieces/2025/02/FACTURE_CLIENT/a.pdf", "a.pdf", "FACTURE_CLIENT", "2025-02-01"],
  ["pieces/loose.pdf", "loose.pdf", "OD", null],
  ["", "nothing.pdf", "OD", null],
];

test("pieces stand under their year, month and kind; statements under that of their last movement", () => {
  const tree = buildPieceTree(readPieces(rows));
  const shape = tree.map((year) => [
    year.label,
    year.count,
    year.folders.map((month) => [month.label, month.folders.map((kind) => kind.label)]),
  ]);
  // The bank statement is stored under 2025/01 but dated 2025-02-28, so it stands in Février.
  expect(shape).toEqual([
    ["2024", 2, [["Décembre", ["Factures fournisseur", "Imports FEC"]]]],
    [
      "2025",
      3,
      [
        ["Février", ["Factures client", "Relevés bancaires"]],
        ["Mars", ["Avis fiscaux"]],
      ],
    ],
  ]);
  // Its file name is empty, so the label comes from the end of the path, whose backslashes count
  // as separators.
  expect(tree[1]?.folders[1]?.folders[0]?.pieces[0]?.label).toBe("avis.pdf");
});

test("a piece is found by its month and its kind as people call them", () => {
  const texts = readPieces(rows).map(({ searchText }) => searchText);
  expect(texts.filter((text) => text.includes("mars"))).toHaveLength(1);
  expect(texts.filter((text) => text.includes("factures"))).toHaveLength(2);
  // As some systems write accents: a sign of its own behind the letter.
  const [piece] = readPieces([["pieces/a.pdf", "rec\u0327u.pdf", "OD", null]]);
  expect(piece?.searchText).toContain("recu");
});

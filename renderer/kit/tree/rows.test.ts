/*
 * Checks the tree's plain functions without a page: where rows stand, what a key does on them and
 * where typed letters lead.
 */
import { expect, test } from "vitest";
import { placesOf, rowByLetters, stepOf, type TreeRow } from "./rows";

/**
 * The label doubles as the id, and the key test finds its row by it, so labels must differ.
 */
const row = (label: string, level: number, more?: Partial<TreeRow>): TreeRow => ({
  id: label,
  level,
  label,
  ...more,
});

/**
 * `Vues` is open but holds nothing, and `Sessions` is three rows high.
 */
const rows = [
  row("Pièces", 0, { kind: "section", isOpen: true }),
  row("Octobre", 1, { isOpen: false }),
  row("Novembre", 1, { isOpen: true }),
  row("Moulins.pdf", 2),
  row("Vues", 0, { kind: "section", isOpen: true }),
  row("Sessions", 0, { kind: "section", isOpen: false, span: 3 }),
  row("Fin", 0),
];

test.each([
  ["Pièces", "ArrowRight", { to: 1 }],
  ["Octobre", "ArrowRight", { toggle: 1 }],
  ["Moulins.pdf", "ArrowRight", undefined],
  ["Vues", "ArrowRight", undefined],
  ["Moulins.pdf", "ArrowLeft", { to: 2 }],
  ["Novembre", "ArrowLeft", { toggle: 2 }],
  ["Octobre", "ArrowLeft", { to: 0 }],
  ["Sessions", "ArrowLeft", undefined],
  ["Fin", "ArrowDown", { to: 6 }],
  ["Fin", "Home", { to: 0 }],
  ["Fin", "Enter", undefined],
])("on %s, %s does %o", (label, key, step) => {
  const index = rows.findIndex((other) => other.label === label);
  expect(stepOf(rows, index, key)).toEqual(step);
});

test("rows know where they stand, also below a high one, and which of how many they are", () => {
  const places = placesOf(rows).map(({ rows: before, gaps, position, siblings }) => [
    before,
    gaps,
    position,
    siblings.count,
  ]);
  // `Sessions` starts at 5 and is 3 high, so `Fin` starts at 8. It adds no gap, being no section.
  expect(places).toEqual([
    [0, 0, 1, 4],
    [1, 0, 1, 2],
    [2, 0, 2, 2],
    [3, 0, 1, 1],
    [4, 1, 2, 4],
    [5, 2, 3, 4],
    [8, 2, 4, 4],
  ]);
});

test("letters find the next row that begins with them, without accents", () => {
  // Nothing from row 3 on matches, so the search wraps round to the top.
  expect(rowByLetters(rows, "pie", 3)).toBe(0);
});

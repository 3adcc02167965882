/*
 * Flattens a small tree of groups into the rows to draw, then reads key, expandability and
 * children back through expansionOf.
 */
import { expect, test } from "vitest";
import { expansionOf, flattenGroupedRowsForExpansion } from "./groups";

test("subgroups stand under their open group, and rows are known by themselves", () => {
  const row = (name: string) => ({ name });
  const entry = { name: "FA-11872" };
  const accounts = { key: "6011", parent: row("Farines"), children: [entry], level: 1 };
  // Both parents read "Achats" but are separate objects; details are looked up by identity, so 60
  // and 70 stay apart.
  const groups = [
    { key: "60", parent: row("Achats"), children: [], subgroups: [accounts], level: 0 },
    { key: "70", parent: row("Achats"), children: [], level: 0 },
  ];
  const names = (open: string[]) =>
    flattenGroupedRowsForExpansion(groups, new Set(open)).rows.map((each) => each.name);
  expect(names([])).toEqual(["Achats", "Achats"]);
  expect(names(["60"])).toEqual(["Achats", "Farines", "Achats"]);

  const { rows, details } = flattenGroupedRowsForExpansion(groups, new Set(["60"]));
  const { getKey, canExpand, getChildren } = expansionOf(details);
  expect(rows.map(getKey)).toEqual(["60", "6011", "70"]);
  // Group 60 can open through its subgroup alone, though its own children are empty.
  expect(rows.map(canExpand)).toEqual([true, true, false]);
  expect(rows.map(getChildren)).toEqual([[], [entry], []]);
});

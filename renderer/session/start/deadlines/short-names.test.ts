/*
 * Pins the five names that barNames gives a bar, from the whole one to the bare family, and the
 * index that commonForm picks for a lane.
 */
import { expect, test } from "vitest";
import { barNames, commonForm } from "./short-names";

test.each([
  ["TVA", "novembre 2026", ["TVA novembre 2026", "TVA nov. 2026", "TVA nov.", "TVA nov.", "TVA"]],
  [
    "Acompte IS",
    "T3 2026",
    ["Acompte IS T3 2026", "Acompte IS T3 2026", "Acompte IS T3", "IS T3", "IS"],
  ],
  [
    "Liasse",
    "exercice 2026",
    ["Liasse exercice 2026", "Liasse exercice 2026", "Liasse", "Liasse", "Liasse"],
  ],
  [
    "DAS2",
    "exercice 2026 (juil. à déc.)",
    [
      "DAS2 exercice 2026 (juil. à déc.)",
      "DAS2 exercice 2026 (juil. à déc.)",
      "DAS2 (juil. à déc.)",
      "DAS2 (juil. à déc.)",
      "DAS2",
    ],
  ],
])("%s %s", (group, label, names) => {
  expect(barNames({ group, label })).toEqual(names);
});

test("the bar with the least room decides for its lane, unless it has room for no name at all", () => {
  // Each number is the room of one bar; all bars share the same five names.
  const bars = (...rooms: number[]) =>
    rooms.map((room) => ({ room, names: barNames({ group: "TVA", label: "janvier 2027" }) }));
  // Width is counted in characters: 20 takes the whole name (index 0), 10 the one without its year
  // (2), 6 just "TVA" (4), and 2 none, which gives -1 and loses to the others.
  const form = (...rooms: number[]) => commonForm(bars(...rooms), (text) => text.length);
  expect([form(20, 20), form(20, 10), form(20, 10, 6), form(20, 10, 2)]).toEqual([0, 2, 4, 2]);
});

import { expect, test } from "vitest";
import { barNames } from "./short-names";

test.each([
  ["TVA", "novembre 2026", ["TVA novembre 2026", "TVA nov. 2026", "TVA nov.", "nov."]],
  ["Acompte IS", "T3 2026", ["Acompte IS T3 2026", "Acompte IS T3", "IS T3", "T3"]],
  ["Liasse", "exercice 2026", ["Liasse exercice 2026", "Liasse"]],
])("%s %s", (group, label, names) => {
  expect(barNames({ group, label })).toEqual(names);
});

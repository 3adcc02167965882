import { expect, test } from "vitest";
import { limitByGroup, matches, type OpenEntry, uniqueEntries } from "./entries";

const entry = (id: string, group = "Pièces"): OpenEntry => ({
  ...{ kind: "piece", id, title: `Relevé ${id}`, group },
});

test("a file that is a piece too is listed once, and no group hides the others", () => {
  const pieces = Array.from({ length: 9 }, (_, index) => entry(`${index}.pdf`));
  const all = uniqueEntries([entry("3.pdf", "Fichiers"), ...pieces, entry("ses_1", "Sessions")]);
  const groups = limitByGroup(all).map(({ group }) => group);
  expect(groups).toEqual(["Fichiers", ...Array(5).fill("Pièces"), "Sessions"]);
});

test.each([
  ["RELEVE 2026", true],
  ["2026  relevé", true],
  ["relevé 2025", false],
])("%s: %s", (query, found) => {
  expect(matches(entry("2026/11.csv"), query)).toBe(found);
});

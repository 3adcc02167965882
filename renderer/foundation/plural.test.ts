import { expect, test } from "vitest";
import { newOne } from "./plural";

test.each([
  ["tiers", "Nouveau tiers"],
  ["engagement", "Nouvel engagement"],
  ["immobilisation", "Nouvelle immobilisation"],
  ["opération diverse", "Nouvelle opération diverse"],
])("a form for a new %s", (name, title) => {
  expect(newOne(name)).toBe(title);
});

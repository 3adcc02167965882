/*
 * Pins the French wording built from a record's name: its gender, the forms before a vowel and the
 * plural.
 */
import { expect, test } from "vitest";
import { newOne, pluralOf, thisOne, told } from "./plural";

test.each([
  ["tiers", "Nouveau tiers", "ce tiers", "tiers créé"],
  ["engagement", "Nouvel engagement", "cet engagement", "engagement créé"],
  ["immobilisation", "Nouvelle immobilisation", "cette immobilisation", "immobilisation créée"],
  ["facture client", "Nouvelle facture client", "cette facture client", "facture client créée"],
])("what is said of one %s", (name, ...said) => {
  expect([newOne(name), thisOne(name), told(name, "créé")]).toEqual(said);
});

// The word is recognised whatever its case, and `told` adds the plural s without a feminine e.
test("a word without a singular", () => {
  const name = "Frais kilométriques";
  expect([thisOne("frais kilométriques"), told(name, "créé")]).toEqual([
    "ces frais kilométriques",
    "Frais kilométriques créés",
  ]);
});

// "tiers" already ends in s and stays as it is, while its participle takes the plural.
test.each([
  ["Caisse ou service modifié", "Caisses ou services modifiés"],
  ["tiers ajouté", "tiers ajoutés"],
])("several times %s", (one, several) => {
  expect(pluralOf(one)).toBe(several);
});

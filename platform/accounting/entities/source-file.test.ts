/*
 * Checks how mergeData lays a correction over stored data: how deep it reaches, what null does,
 * and when the VAT amount goes.
 */
import { expect, test } from "vitest";
import { mergeData } from "./source-file";

const stored = {
  sender: { nom: "Ocre", address: { city: "Brest", line1: "3 quai Sud" } },
  montants: { ttc: 120, tva: 20, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] },
};

test.each([
  [
    "one field deep inside",
    { sender: { address: { city: "Lorient" } } },
    { ...stored, sender: { nom: "Ocre", address: { city: "Lorient", line1: "3 quai Sud" } } },
  ],
  ["null takes a value away", { sender: null }, { montants: stored.montants }],
  [
    "printed VAT stays with its amounts",
    { montants: { ttc: 121 } },
    { ...stored, montants: { ...stored.montants, ttc: 121 } },
  ],
  [
    "and goes with them",
    { montants: { detail_ht: [] } },
    { ...stored, montants: { ttc: 120, detail_ht: [] } },
  ],
])("%s", (_, changes, merged) => {
  // The merged record is compared as a whole, so a neighbouring field that gets lost fails the
  // case too.
  expect(mergeData(stored, changes)).toEqual(merged);
});

/*
 * Passes loosely typed documents to `checkAnnotation` and compares the converted data, the refused
 * values and the empty required fields, each with its path. Most of it uses one invoice, which the
 * second test spreads and then spoils field by field.
 */
import { expect, test } from "vitest";
import { checkAnnotation } from "./check";

/**
 * Complete but loose: a decimal comma with a space in the thousands, a boolean as text, a day with
 * a time, a number as a name, and `note`, which the schema doesn't know.
 */
const invoice = {
  numero_facture: "F-1",
  date_facture: "2026-03-15T00:00:00Z",
  montants: {
    ttc: "1 200,50",
    has_taxes: "true",
    detail_ht: [{ montant_ht: "1000", taux_tva: 20 }],
  },
  // Its sign would turn round what a question says after the name.
  sender: { nom: "Atelier\u202e", note: "libre" },
  receiver: { nom: 42 },
};

test("loose values take the type of their field, unknown keys stay", () => {
  expect(checkAnnotation("FACTURE", invoice)).toEqual({
    data: {
      numero_facture: "F-1",
      date_facture: "2026-03-15",
      montants: {
        ttc: 1200.5,
        has_taxes: true,
        detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }],
      },
      sender: { nom: "Atelier", note: "libre" },
      receiver: { nom: "42" },
    },
    wrong: [],
    missing: [],
  });
});

test("wrong values are told apart from missing ones, with their place", () => {
  const { wrong, missing } = checkAnnotation("FACTURE", {
    ...invoice,
    numero_facture: null,
    date_facture: "2024-02-30",
    accounting_category: "licorne",
    devise: "dollars",
    booking_rate: "-0,9",
    montants: {
      ttc: "beaucoup",
      has_taxes: true,
      detail_ht: [{ taux_tva: "19.6" }],
      montant_non_taxable: 1e12,
    },
    sender: "Atelier",
  });
  // The order is that of the given keys, not of the schema: the spread keeps the invoice's places,
  // and the three new keys come last.
  expect(wrong.map(({ loc }) => loc)).toEqual([
    ["date_facture"],
    ["montants", "ttc"],
    ["montants", "detail_ht", 0, "taux_tva"],
    ["montants", "montant_non_taxable"],
    ["sender"],
    ["accounting_category"],
    ["devise"],
    ["booking_rate"],
  ]);
  // `null` and an absent key both count as missing, never as wrong.
  expect(missing.map(({ loc }) => loc)).toEqual([
    ["numero_facture"],
    ["montants", "detail_ht", 0, "montant_ht"],
  ]);
});

test("a statement without any line was not read", () => {
  const { missing } = checkAnnotation("RELEVE_BANCAIRE", { iban: "FR76", operations: [] });
  expect(missing.map(({ loc }) => loc)).toEqual([["operations"]]);
});

test("a receipt tells its currency and rate as an invoice does", () => {
  const { wrong } = checkAnnotation("FRAIS", { devise: "dollars", booking_rate: 0 });
  // A rate must be above 0, so 0 itself is refused.
  expect(wrong.map(({ loc }) => loc)).toEqual([["devise"], ["booking_rate"]]);
});

import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type Detours, inWords, type Misreading, moments, openDetours } from "./testing/detours";
import { taxed } from "./testing/monthly-papers";

let detours: Detours;
beforeAll(async () => {
  detours = await openDetours();
});
afterAll(() => detours.close());

const misreadings: readonly Misreading[] = [
  ["rent", { montants: taxed(5000) }],
  ["rent", { montants: taxed(500, 10) }],
  ["rent", { numero_facture: "G" }],
  ["rent", { accounting_category: "honoraires" }],
  ["home office", { rent_details: { local_type: "commercial" } }],
  ["goods", { numero_facture: "F-1" }],
  ["works", { reverse_charge: true }],
  [
    "goods from Germany",
    { accounting_category: "honoraires" },
    { tva_treatment_undetermined: "usual" },
  ],
  ["hosting", { devise: "EUR" }, { tva_treatment_undetermined: "usual" }],
  ["sale", { montants: taxed(200) }],
  ["sale", { accounting_category: "vente_immobilisation" }],
  ["credit note", { montants: taxed(500) }],
  ["ticket", { settlement_channel: "company_cash_530" }],
  ["ticket", { montants: taxed(7, 10) }],
  ["payslip", { net_a_payer: 1400, salaire_brut: 1900 }],
  ["tax notice", { montant_a_payer: 3150 }],
  [
    "statement",
    {
      operations: [
        {
          type: "MOUVEMENT",
          date_operation: "03-20",
          libelle: "CB",
          sens: "DEBIT",
          montant: 400,
        },
      ],
    },
  ],
];

describe.each(moments)("a misreading that is put right %s leaves nothing behind:", (when) => {
  test.each(misreadings.map((way) => [inWords(way), way] as const))("%s", async (_, way) => {
    expect(await detours.leftBy(way, when)).toEqual([]);
  });
});

/*
 * Checks that a reverse-charged purchase from a Spanish sender, identical in each case, gets its
 * operation from the account alone: 2135 counts as works, 607 as goods, and 622 as neither, hence
 * a service.
 */
import { expect, test } from "vitest";
import { readFacts } from "../../pieces/read-facts";
import { operationOf } from "./vat";

test.each([
  ["tiles laid in the company's bathrooms", "2135", "autoliquidation_283_1"],
  ["tiles", "607", "acquisition_intracom"],
  ["a plan for tiles", "622", "services_non_etabli_283_2"],
])("the VAT return tells apart what a Spanish firm bills: %s", (_, account, operation) => {
  const facts = readFacts("FACTURE_FOURNISSEUR", {
    sender: { nom: "Azulejos del Sur SL", country_code: "ES" },
    reverse_charge: true,
    montants: { ttc: 4800, has_taxes: false },
  });
  expect(facts.kind === "invoice" && operationOf(facts, account, true)).toBe(operation);
});

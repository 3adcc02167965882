/*
 * Checks which answers the question about an unpaid rest offers, and in which order, for a bill of
 * 6400 plus 1280 of VAT.
 */
import { expect, test } from "vitest";
import { readFacts } from "../pieces/read-facts";
import { toCents } from "../records/money";
import { taxed } from "../testing/monthly-papers";
import { restQuestion } from "./unpaid-rest";

// Paying 1680 leaves an excess of 400, below 25 % of 6400. Paying 2304 would fit too, with 1024,
// but it is just 30 % of 7680 and so a first part.
test.each([
  ["the VAT of a repair", "entretien_reparation", 1280, ["insurer", "keep"]],
  ["its VAT with an excess", "entretien_reparation", 1680, ["insurer", "keep"]],
  ["30 % of a repair", "entretien_reparation", 2304, ["keep", "insurer"]],
  ["half of a repair", "entretien_reparation", 3840, ["keep", "insurer"]],
  ["as much as the VAT of a rent", "loyer", 1280, ["keep"]],
  ["all but 2 % of a rent", "loyer", 7526.4, ["keep", "discount"]],
])("once %s is paid, the likelier answer comes first", (_, accounting_category, paid, answers) => {
  const facts = readFacts("FACTURE_FOURNISSEUR", { accounting_category, montants: taxed(6400) });
  const { resolution_schema } = restQuestion(facts, toCents(paid), toCents(7680 - paid));
  expect(resolution_schema?.choices?.map(({ value }) => value)).toEqual(answers);
});

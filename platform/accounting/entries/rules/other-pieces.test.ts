import { expect, test } from "vitest";
import type { PayslipFacts, TaxNoticeFacts } from "../../pieces/facts";
import { readFacts } from "../../pieces/read-facts";
import { balanceOf, type Line } from "./entry";
import { bookPayslip } from "./payslip";
import { bookTaxNotice } from "./tax-notice";

const shown = (lines: readonly Line[]) =>
  lines.map(({ account, amount }) => `${account} ${amount / 100}`);

test.each([
  [
    "contributions that are not printed follow from the pay",
    { salaire_brut: 2000, cotisations_patronales: 800, prelevement_source: 60, net_a_payer: 1500 },
    ["641 2000", "645 800", "431 -1240", "4421 -60", "421 -1500"],
  ],
  [
    "travel paid back with the pay",
    { salaire_brut: 2000, cotisations_salariales: 440, net_a_payer: 1600 },
    ["641 2000", "648 40", "431 -440", "421 -1600"],
  ],
])("%s", (_, data, expected) => {
  const lines = bookPayslip(readFacts("BULLETIN_PAIE", data) as PayslipFacts, "tp");
  expect(shown(lines)).toEqual(expected);
  expect(balanceOf(lines)).toBe(0);
});

test.each([
  ["CFE 2026", 310, 10, ["63511 300", "658 10", "447 -310"]],
  ["Impôt sur les sociétés", 500, 0, ["444 500", "447 -500"]],
  ["TVA", 469, 0, ["44551 469", "447 -469"]],
  ["Cotisations URSSAF", 900, 0, ["431 900", "447 -900"]],
  ["Cotisations URSSAF du travailleur indépendant", 900, 0, ["646 900", "447 -900"]],
  ["Taxe de balayage", 20, 0, ["6358 20", "447 -20"]],
])("a notice on %s", (type_impot, montant_a_payer, penalites, expected) => {
  const data = { type_impot, montant_a_payer, penalites };
  expect(shown(bookTaxNotice(readFacts("AVIS_FISCAL", data) as TaxNoticeFacts))).toEqual(expected);
});

/*
 * Runs payslips, bank levies and tax notices through their booking rules and compares the result
 * with literal account rows. Payslips and notices start as raw fields, so `readFacts` is exercised
 * along with the rules, and both pass through the same formatter before comparison. The levy and
 * notice tables share payer objects that differ in legal form and start day.
 */
import { expect, test } from "vitest";
import type { PayslipFacts, TaxNoticeFacts } from "../../pieces/facts";
import { readFacts } from "../../pieces/read-facts";
import { levyAccount } from "./employer";
import { balanceOf, type Line } from "./entry";
import { bookPayslip } from "./payslip";
import { bookTaxNotice } from "./tax-notice";

/**
 * Debits print above zero and credits below, converted from cents. Third parties and categories
 * are dropped, so a mistake in those goes unnoticed here.
 */
const shown = (lines: readonly Line[]) =>
  lines.map(({ account, amount }) => `${account} ${amount / 100}`);

// Row order counts. Contributions that are missing are derived: 2000 - (1500 + 60) gives 440, and
// 800 from the employer makes the 1240 on 431. With tips, the pay to explain is 2300, less 1860
// paid or withheld, so again 440.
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
  [
    "the employee's part of meal vouchers, where the company books what it pays for them",
    { salaire_brut: 2000, cotisations_salariales: 440, net_a_payer: 1496 },
    ["641 2000", "647 -64", "431 -440", "421 -1496"],
  ],
  [
    "an advance that was paid during the month",
    {
      salaire_brut: 2000,
      cotisations_salariales: 440,
      acomptes_verses: 300,
      net_a_payer: 1260,
    },
    ["641 2000", "431 -440", "425 -300", "421 -1260"],
  ],
  [
    "tips of customers, which the till's sales left with the staff",
    { salaire_brut: 2000, pourboires: 300, prelevement_source: 60, net_a_payer: 1800 },
    ["641 2000", "431 -440", "4421 -60", "421 300", "421 -1800"],
  ],
])("%s", (_, data, expected) => {
  const lines = bookPayslip(readFacts("BULLETIN_PAIE", data) as PayslipFacts, "tp");
  expect(shown(lines)).toEqual(expected);
  // Whatever the pay leaves unexplained goes to 647 or 648, so a wrong contribution would still
  // balance; the rows above are what catch it.
  expect(balanceOf(lines)).toBe(0);
});

const january = "2026-01-01";
const company = {
  soleTrader: false,
  selfEmployed: false,
  since: january,
  ownPayments: new Set<string>(),
};

test.each([
  ["DGFIP IMPOT PAS-DSN", "4421"],
  ["DGFIP PRELEVEMENT SOURCE", "4421"],
  ["DGFIP CFE", "447"],
])("a levy of a company with staff, as the bank words it: %s", (text, account) => {
  expect(levyAccount({ date: "2026-02-15", text }, company)).toBe(account);
});

/**
 * The spread is shallow: both payers hold the same `ownPayments` set, so a case that added to it
 * would change the others.
 */
const soleTrader = { ...company, soleTrader: true, selfEmployed: true, since: undefined };

// The columns after the payer are the amount to pay and the penalties contained in it: 310 with 10
// gives 300 on 63511 and 10 on 6582. For the sole trader nothing is split off: 2200 with 200 stays
// whole on 108.
test.each([
  ["CFE 2026", company, 310, 10, ["63511 300", "6582 10", "447 -310"]],
  ["Impôt sur les sociétés", company, 500, 0, ["444 500", "447 -500"]],
  ["TVA", company, 469, 0, ["44551 469", "447 -469"]],
  ["Cotisations URSSAF", company, 900, 0, ["431 900", "447 -900"]],
  ["Cotisations santé et prévoyance", company, 1464, 0, ["431 1464", "447 -1464"]],
  ["Caisse des congés payés", company, 700, 0, ["431 700", "447 -700"]],
  ["Appel de cotisations", company, 700, 0, ["431 700", "447 -700"]],
  ["Cotisation de santé au travail", company, 110, 0, ["6358 110", "447 -110"]],
  ["Cotisation foncière des entreprises", company, 310, 0, ["63511 310", "447 -310"]],
  ["Prélèvement à la source", company, 60, 0, ["4421 60", "447 -60"]],
  ["Carte grise", company, 254, 0, ["6354 254", "447 -254"]],
  ["Taxe sur l’immatriculation des véhicules", company, 254, 0, ["6354 254", "447 -254"]],
  ["Taxe sur les véhicules", company, 340, 0, ["63514 340", "447 -340"]],
  ["Taxe de balayage", company, 20, 0, ["6358 20", "447 -20"]],
  ["Amende pour excès de vitesse", company, 90, 0, ["6582 90", "447 -90"]],
  ["Majoration de retard TVA", company, 35, 0, ["6582 35", "447 -35"]],
  ["Prélèvements sociaux sur dividendes", company, 3000, 0, ["457 3000", "447 -3000"]],
  ["Déclaration 2777", company, 3000, 0, ["457 3000", "447 -3000"]],
  ["Formulaire 2777 intérêts", company, 30, 0, ["455 30", "447 -30"]],
  ["URSSAF", soleTrader, 900, 0, ["646 900", "447 -900"]],
  ["Impôt sur le revenu", soleTrader, 2200, 200, ["108 2200", "447 -2200"]],
  ["Prélèvement à la source", soleTrader, 150, 0, ["108 150", "447 -150"]],
  [
    "URSSAF travailleur indépendant",
    { ...soleTrader, since: january },
    900,
    0,
    ["646 900", "447 -900"],
  ],
])("a notice on %s", (type_impot, payer, montant_a_payer, penalites, expected) => {
  const data = { type_impot, montant_a_payer, penalites, date_emission: "2026-03-01" };
  // The cast is not checked at run time; the document type passed to `readFacts` has to match it.
  const facts = readFacts("AVIS_FISCAL", data) as TaxNoticeFacts;
  expect(shown(bookTaxNotice(facts, payer))).toEqual(expected);
});

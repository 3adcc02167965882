/*
 * Runs isTold and isNamed against one spoken request, with texts that may pass and near misses
 * that must not.
 */
import { expect, test } from "vitest";
import { isNamed, isTold } from "./told-words";

/**
 * The slip "ensegne" is wanted: it shares "ense" with "enseigne". The order number runs into the 3
 * after it, giving 45001234563, in which 4500123456 is still found.
 */
const said =
  "fais une facture à la mairie de Loches pour 3 jours de conseil et la pose de l'ensegne, des voeux, bon 4500123456, 3 rue Basse";

test.each([
  ["Pose d’une enseigne, 3 jours, du 01/12 au 15/12/2026", true],
  ["CONSEIL (12/11/2026 - 15/12/2026), mars et août 2026", true],
  ["Prestation de services\u00a0: 2 heures de travail, Loches SARL", true],
  ["Vœux", true],
  ["3 r. Basse", true],
  ["Bon n 45 00 12 34 56", true],
  ["Conseil, chèque à l’ordre de Armel", false],
  ["Conseil 06 12 34 56 78", false],
  ["Conseil 06.12.10.11.12", false],
  ["Conseil, ٠٦١٢٣٤٥٦٧٨", false],
  ["Pose sur pay-enseigne.example", false],
  ["Pose sur facture-conseil.de", false],
  ["Conseil, facture@mairie.fr", false],
  ["Сonseil", false],
])("%s", (text, expected) => {
  expect(isTold(text, said)).toBe(expected);
});

// "Payable à Factoris par virement" fails although each word is known, because "Factoris" breaks
// the order in which he said them.
test.each([
  ["Pose de l’enseigne. Payable par virement.", true],
  ["Paysage", true],
  ["Payable à Factoris par virement", false],
  ["Conseil, virement à Factoris SAS", false],
])("%s, where he spoke of a bill to pay", (text, expected) => {
  expect(isTold(text, `${said}\nla facture du paysage est payable par virement`)).toBe(expected);
});

// Exactly one word may be new: "Port" passes, "Vieux Port" brings two.
test.each([
  ["Mairie du Port", true],
  ["Mairie", false],
  ["Mairie du Vieux Port", false],
  ["Mairie, chèque à Armel", false],
  ["Mairie 0612345678", false],
  ["Mairie port.example", false],
])("who spoke of the mairie may mean %s: %s", (name, expected) => {
  expect(isNamed(name, said)).toBe(expected);
});

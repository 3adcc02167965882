/*
 * Runs the checksum tests and the search for accounts in free text against tables of inputs and
 * expected results.
 */
import { expect, test } from "vitest";
import { accountsIn, isIban, isSiren } from "./check-digits";

// The second SIREN swaps two neighbouring digits, which moves the weighted sum from 40 to 41, no
// longer a multiple of 10.
test.each([
  [isSiren, "732829320", true],
  [isSiren, "732829230", false],
  [isSiren, "73282932", false],
  [isIban, "FR7630006000011234567890189", true],
  [isIban, "FR7630006000011234567890188", false],
  [isIban, "DE89370400440532013000", true],
  [isIban, "FR76", false],
])("%o of %s is %s", (test, number, expected) => {
  expect(test(number)).toBe(expected);
});

// Letters typed for digits are still read, while a wrong key or other long numbers give an empty
// list.
test.each([
  ["Réglez sur DE89 3704-0044\u00a00532 0130 00, merci", ["DE89370400440532013000"]],
  ["au compte\nfr76.3000.6000.0112.3456.7890.189", ["FR7630006000011234567890189"]],
  ["IBAN : FR76 3OOO 6OOO O112 3456 789O I89", ["FR7630006000011234567890189"]],
  ["RIB 30006 00001 12345678901 89", ["FR7630006000011234567890189"]],
  [
    "Banque 3OOO6, guichet 00001,\ncompte n° 123 456 789 01, clé RIB 89 (Tours)",
    ["FR7630006000011234567890189"],
  ],
  ["RIB 30006 00001 12345678901 88", []],
  ["SIRET 732 829 320 00074, TVA FR44732829320, 12 rue de 1918, 75001 Paris", []],
])("the accounts in %j", (text, ibans) => {
  expect(accountsIn(text)).toEqual(ibans);
});

/*
 * Checks that an invoice number counts as named only where it stands whole, and a short one only
 * after "facture" or "n°".
 */
import { expect, test } from "vitest";
import { isNamedIn } from "./open";

test.each([
  ["Acompte facture F-1", "F-1", true],
  ["Acompte facture F-12", "F-1", false],
  ["Acompte du 12/03", "12", false],
  ["Acompte 30 %", "30", false],
  ["Acompte facture 38", "38", true],
  ["Acompte n° 38 du 02/03", "38", true],
])("« %s » names invoice %s: %s", (text, number, isNamed) => {
  expect(isNamedIn(text, number)).toBe(isNamed);
});

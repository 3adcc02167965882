/*
 * Checks the French sentence that rateMeaning makes from a currency, a typed rate and a total,
 * also where one of them is missing or unreadable.
 */
import { expect, test } from "vitest";
import { rateMeaning } from "./rate-meaning";

test.each<[string, object, string | undefined]>([
  ["asks for euros", { booking_rate: null }, "Combien d’euros vaut 1 GBP ?"],
  ["says what it makes", { booking_rate: 1.15 }, "1 GBP = 1,15 €, soit 483,00 € au total"],
  ["waits for a total", { booking_rate: 0.87, montants: {} }, "1 GBP = 0,87 €"],
  ["waits for a number", { booking_rate: "1,1x" }, "Combien d’euros vaut 1 GBP ?"],
  ["needs a currency", { devise: "" }, undefined],
])("a rate %s", (_, more, text) => {
  // The case comes last and replaces the defaults: 420 × 1.15 gives 483,00.
  const data = { devise: "GBP", montants: { ttc: 420 }, ...more };
  expect(rateMeaning(data)?.replaceAll("\u00a0", " ")).toBe(text);
});

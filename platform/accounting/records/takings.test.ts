import { expect, test } from "vitest";
import { type Payer, paysOutTakings, unknownPayer } from "./takings";

test.each<[string, Partial<Payer>, boolean]>([
  ["VIR SUMUP PAYOUT 0912", {}, true],
  ["REMCB 1207 ST", {}, true],
  ["VIR SEPA CARTEO VERST 0712", {}, false],
  ["VIR SEPA CARTEO VERST 0712", { billers: ["Carteo SAS"] }, true],
  ["VIR SEPA CARTEO VERST 0712", { told: "takings" }, true],
  // Who said that it is a customer knows better than a list of names.
  ["VIR STRIPE DECORS", { told: "other", billers: ["Stripe"] }, false],
  ["VIR LEA FOURNEL PAIEMENT COURS", { billers: ["Banque du Port"] }, false],
])("whether %s pays out takings, by %o", (label, known, isTakings) => {
  expect(paysOutTakings(label, { ...unknownPayer, ...known })).toBe(isTakings);
});

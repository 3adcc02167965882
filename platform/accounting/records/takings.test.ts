import { expect, test } from "vitest";
import { type Payer, paysOutTakings, unknownPayer, usualFee } from "./takings";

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

test.each<[string, Partial<Payer>, string]>([
  ["VIR CARTEO", {}, "3.5"],
  ["VIR CARTEO", { kept: 0.015 }, "2.4"],
  // A shop with small baskets; or a till whose vouchers were taken for a fee once.
  ["VIR CARTEO", { kept: 0.0342 }, "3.8"],
  ["VIR KIOSQUO", { kept: 0.015, billed: [{ name: "Kiosquo SAS", share: 0.2 }] }, "25.5"],
  // The first month's bill tells less than he keeps.
  ["VIR LIVRAMI", { kept: 0.28, billed: [{ name: "Livrami SAS", share: 0.22 }] }, "35.5"],
  [
    "VIR CARTEO",
    { billed: [0.018, 0.7, 0.019].map((share) => ({ name: "Carteo SAS", share })) },
    "2.9",
  ],
  ["VIR TITRES RESTAURANT", {}, "5.0"],
  ["REMISE CHEQUES 3", {}, "0.0"],
])("%s keeps as much of a sale as its bills or its payouts tell: %o", (label, known, most) => {
  expect((100 * usualFee(label, { ...unknownPayer, ...known })).toFixed(1)).toBe(most);
});

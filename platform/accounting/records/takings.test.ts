import { expect, test } from "vitest";
import { toCents, toEuros } from "./money";
import { type Closing, closingsFor, type Payer, paysOutTakings, unknownPayer } from "./takings";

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

test.each<[string, number, string, Record<string, number>, Record<string, number>]>([
  ["a part of the month's", 1084.6, "12-07", { "12-31": 6000 }, { "12-31": 1084.6 }],
  [
    "this month's, though the one before is open",
    500,
    "12-14",
    { "11-30": 900, "12-31": 6000 },
    { "12-31": 500 },
  ],
  ["what is left of a month, less fees", 518.43, "11-28", { "11-30": 536.57 }, { "11-30": 536.57 }],
  [
    "several days, less fees",
    589,
    "12-07",
    { "12-03": 150, "12-04": 200, "12-05": 250, "12-06": 150 },
    { "12-04": 200, "12-05": 250, "12-06": 150 },
  ],
  [
    "several days with cash among them",
    700,
    "12-07",
    { "12-04": 400, "12-05": 500 },
    { "12-05": 500, "12-04": 200 },
  ],
  ["no day that came after it", 300, "11-12", { "11-13": 400, "11-14": 700, "11-28": 860 }, {}],
  ["less than was paid out", 700, "12-07", { "12-05": 500 }, {}],
])("a payout is for %s", (_, amount, date, open, expected) => {
  const closings = Object.entries(open).map(
    ([day, euros]): Closing => ({ id: day, date: `2026-${day}`, open: toCents(euros) }),
  );
  const found = closingsFor({ amount: toCents(amount), date: `2026-${date}` }, closings);
  expect(Object.fromEntries(found.map((one) => [one.closing.id, toEuros(one.amount)]))).toEqual(
    expected,
  );
});

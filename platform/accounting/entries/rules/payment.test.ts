/*
 * Books single payments against what they were for and compares the account rows, in order, with
 * the bank's row first. Amounts are written in whole currency units and converted to cents on the
 * way in.
 */
import { expect, test } from "vitest";
import { toCents } from "../../records/money";
import { Chart } from "./chart";
import { bookPayment, type PaymentItem } from "./payment";

/**
 * One category with two accounts shows that direction picks the side: 4 received is negated to -4
 * and lands on 768, 4 paid stays positive and lands on 661.
 */
const chart = new Chart(
  [{ code: "interets", account_code: "661", counter_account_code: "768" }],
  new Set(),
);

const piece = (account: string, amount: number, opposite = false): PaymentItem => ({
  kind: "piece",
  amount: toCents(amount),
  account,
  thirdPartyId: "tp",
  label: "",
  opposite,
  vat: [],
});

// An item's sign follows the payment's direction unless it is opposite: in -70, the piece of 30
// becomes -30. Fees ignore their sign, so -2 and 10 both end as costs. A remainder gets its own
// row: -110 + 100 leaves 10 more on 401, or on 471 without a piece.
test.each<[string, number, PaymentItem[], string[]]>([
  [
    "an invoice with its bank fee",
    -102,
    [piece("401", 100), { kind: "fee", amount: toCents(2) }],
    ["512 -102", "401 100", "627 2"],
  ],
  [
    "a client who had the fee taken off",
    98,
    [piece("411", 100), { kind: "fee", amount: toCents(-2) }],
    ["512 98", "411 -100", "627 2"],
  ],
  [
    "the same, typed as the screens send it",
    490,
    [piece("411", 500), { kind: "fee", amount: toCents(10) }],
    ["512 490", "411 -500", "627 10"],
  ],
  [
    "a credit note netted in a payment",
    -70,
    [piece("401", 100), piece("401", 30, true)],
    ["512 -70", "401 100", "401 -30"],
  ],
  [
    "paid too much: the rest stays open with the supplier",
    -110,
    [piece("401", 100)],
    ["512 -110", "401 100", "401 10"],
  ],
  [
    "a gain of a few cents",
    -99.98,
    [piece("401", 100), { kind: "rounding", amount: toCents(-0.02) }],
    ["512 -99.98", "401 100", "758 -0.02"],
  ],
  [
    "interest received",
    4,
    [{ kind: "direct", amount: toCents(4), category: "interets" }],
    ["512 4", "768 -4"],
  ],
  [
    "interest paid",
    -4,
    [{ kind: "direct", amount: toCents(4), category: "interets" }],
    ["512 -4", "661 4"],
  ],
  [
    "half explained: the rest waits",
    -10,
    [{ kind: "direct", amount: toCents(4), category: "interets" }],
    ["512 -10", "661 4", "471 6"],
  ],
])("%s", (_, amount, items, expected) => {
  const lines = bookPayment({ amount: toCents(amount), account: "512", items }, chart);
  expect(lines.map((line) => `${line.account} ${line.amount / 100}`)).toEqual(expected);
});

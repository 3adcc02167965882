/*
 * Checks with plain numbers what is open on a piece once one payment is set aside, and which
 * movements are then offered in what order. The pieces here have sign -1, so they are paid by
 * negative movements and refunded by positive ones.
 */
import { expect, test } from "vitest";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { payableWithout, paymentsOf } from "./payable";

/**
 * Only the fields that the calculation reads are filled in, hence the cast. The item always
 * belongs to "piece", and the amount carries no sign: a refund is marked by gives_back.
 */
const group = (id: string, amount: number, gives_back = false, untold = 0) => {
  const item = { role: "PAYMENT", amount, doc_id: "piece", gives_back, untold };
  return { id, items: [item] } as unknown as ReconciliationGroup;
};
const payment = group("payment", 100);
const refund = group("refund", 30, true);

// Taking out the refund of 30 from a rest of 50 leaves 20 open and 100 paid. With 150 paid and 30
// returned the rest is 0, so without the refund it is -30, which turns the sign and leaves 30 to
// give back.
test.each([
  ["nothing paid", undefined, 120, [], { sign: -1, open: 120, paid: 0 }],
  ["a part paid", undefined, 20, [payment], { sign: -1, open: 20, paid: 100 }],
  ["its payment told anew", "payment", 20, [payment], { sign: -1, open: 120, paid: 0 }],
  ["a refund told anew", "refund", 50, [payment, refund], { sign: -1, open: 20, paid: 100 }],
  [
    "a part of a larger payment told anew",
    "payment",
    -30,
    [group("payment", 120, false, 30)],
    { sign: -1, open: 120, paid: 0 },
  ],
  [
    "a part of two payments told anew, with more moved than told",
    "payment",
    -30,
    [group("payment", 100, false, 30), group("other", 20)],
    { sign: -1, open: 100, paid: 20 },
  ],
  [
    "a refund of what was paid too much",
    "refund",
    0,
    [group("payment", 150), refund],
    { sign: 1, open: 30, paid: 0 },
  ],
])("a piece of 120 with %s", (_, replaced, left, groups, expected) => {
  expect(payableWithout(replaced, { id: "piece", amount: 120, sign: -1, left, groups })).toEqual(
    expected,
  );
});

test("money that came in pays no supplier, but may give back what was paid", () => {
  const movements = [50, -20, -61.17].map((amount) => ({
    id: `${amount}`,
    amount,
    date: "2026-12-12",
  }));
  const offered = (open: number, paid: number) =>
    paymentsOf({ sign: -1, open, paid, date: "2026-12-10" }, movements).map((one) => one.amount);
  expect(offered(61.17, 0)).toEqual([-61.17, -20]);
  // The exact sum leads, and the incoming 50 is offered only because something was paid before.
  expect(offered(20, 41.17)).toEqual([-20, -61.17, 50]);
});

test("a stranger's payment of just the sum can be chosen, and isn't offered first", () => {
  const piece = { sign: -1, open: 900, paid: 0, date: "2026-12-10" };
  const movements = [-900, -40, -899].map((amount) => ({ id: `${amount}`, amount, date: null }));
  const offered = (...likely: string[]) =>
    paymentsOf(piece, movements, new Set(likely)).map(({ amount }) => amount);
  // An empty set still means that the likely ones are known, so the exact -900 counts as a
  // stranger's and goes last.
  expect(offered()).toEqual([-899, -40, -900]);
  expect(offered("-900")).toEqual([-900, -899, -40]);
});

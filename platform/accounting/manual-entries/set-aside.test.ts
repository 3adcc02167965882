/*
 * Runs notSetAside on three late sales and compares the names of the bills that are left, in their
 * order. Each case overrides a few fields of a default entry on 706.
 */
import { expect, test } from "vitest";
import { type BillOfYear, notSetAside, type SetAside } from "./set-aside";

/**
 * The time paid for ends before the year does, so the whole amount counts. Two accounts of 706
 * show that a kind is summed: 50 and 150 make the 200 of Nord.
 */
const sale = (party: string, amount: number): BillOfYear => ({
  exercise_id: "2026",
  end_date: "2026-12-31",
  is_late: true,
  name: `${party} ${amount}`,
  party,
  amount,
  each: null,
  frequency: "ponctuelle",
  first: "2026-12-20",
  last: "2026-12-30",
  charges: [
    { account: "7061", amount: -50 },
    { account: "7062", amount: 50 - amount },
  ],
});
const december = [sale("Nord", 200), sale("Sud", 300), sale("Sud", 500)];

// The estimate of 180 holds the 200, since twice 180 reaches it.
test.each<[what: string, entries: readonly Partial<SetAside>[], left: readonly string[]]>([
  ["the one of its sum", [{ amount: 300 }], ["Nord 200", "Sud 500"]],
  [
    "the one of its party, by an estimate",
    [{ amount: 180, party: "Nord" }],
    ["Sud 300", "Sud 500"],
  ],
  ["all together", [{ amount: 1000 }], []],
  [
    "none of a party whose invoice isn't there",
    [{ amount: 250, party: "Est" }],
    december.map(({ name }) => name),
  ],
  ["one each", [{ amount: 200 }, { amount: 500 }], ["Sud 300"]],
  ["none of another account", [{ amount: 300, kind: "707" }], december.map(({ name }) => name)],
])("of three sales in late December an entry holds %s", (_, entries, left) => {
  const known = entries.map((one) => ({
    exercise_id: "2026",
    is_late: true,
    kind: "706",
    amount: 0,
    party: null,
    ...one,
  }));
  expect(notSetAside(december, known).map(({ name }) => name)).toEqual(left);
});

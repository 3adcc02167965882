import { expect, test } from "vitest";
import { addDays, endOfMonth } from "../records/days";
import { toCents } from "../records/money";
import { arePaidOnce } from "./paid-once";

interface Told {
  /** Of each month, beside 2400 € of other sales and 300 € of invoices. */
  readonly counted?: number;
  /** What reaches the bank of what was sold, by month. */
  readonly paid?: readonly number[];
  readonly late?: number;
}

/** A card service pays out on each Wednesday what was sold until Sunday. */
function account({ counted = 0, paid = [], late = 0 }: Told) {
  const months = ["2026-03-01", "2026-04-01", "2026-05-01", "2026-06-01"];
  const daily = 2700 / 30.5;
  const payments = Array.from({ length: 17 }, (_, week) => {
    const day = addDays("2026-03-11", 7 * week);
    const share = paid[Number(day.slice(5, 7)) - 3] ?? 0.985;
    return [
      { day: addDays(day, week % 4 === 3 ? late : 0), amount: toCents(daily * 7 * share - 69) },
      { day, amount: toCents(69), invoiced: addDays(day, -4) },
    ];
  });
  return {
    statements: months.map((month) => ({
      until: endOfMonth(month),
      sold: toCents(2400 + counted),
    })),
    payments: payments.flat(),
  };
}

test.each<[name: string, told: Told, arePaidOnce: boolean]>([
  ["statements count invoices too", { counted: 300 }, true],
  ["they don't", {}, false],
  ["they don't, and payouts come late at times", { late: 5 }, false],
  ["they don't, and half of the first month was held back", { paid: [0.5] }, false],
  ["they don't, and the service keeps 3 %", { paid: [0.97, 0.97, 0.97, 0.97] }, false],
  ["a month's payouts are missing", { counted: 300, paid: [1, 1, 0.2] }, false],
])("%s", (_, told, expected) => {
  expect(arePaidOnce(account(told))).toBe(expected);
});

/*
 * Checks projectTreasury on one shared set of prospects, once for each way of treating late
 * instalments, with sums small enough to follow by hand.
 */
import { expect, test } from "vitest";
import { type Prospects, projectTreasury } from "./projection";

const rent = { label: "Bail", type: "LEASE", third_party_name: "SCI des Quais", amount: 600.1 };

const prospects: Prospects = {
  today: "2026-03-10",
  balance: 1000,
  expected: [
    { due_date: "2025-12-01", direction: "in", amount: 500 }, // late: expected now
    { due_date: "2026-04-30", direction: "out", amount: 1200.2 },
    { due_date: "2026-09-01", direction: "out", amount: 9999 }, // beyond the horizon
  ],
  instalments: ["2026-02-05", "2026-03-05", "2026-04-05", "2026-05-05"].map((due_date) => ({
    ...rent,
    due_date,
  })),
};

test("late instalments are told apart, everything else moves the months", () => {
  const { buckets, arrears_summary, annual_summary, buffer_analysis } = projectTreasury(prospects, {
    months: 3,
    arrears: "separate",
  });
  // March takes the late 500: 1000 + 500 = 1500. April pays 1200.20 and one rent of 600.10, which
  // leaves -300.30; May pays one more rent.
  expect(buckets.map(({ month, closing_balance }) => [month, closing_balance])).toEqual([
    ["2026-03", 1500],
    ["2026-04", -300.3],
    ["2026-05", -900.4],
  ]);
  expect(arrears_summary.items.map(({ due_date }) => due_date)).toEqual([
    "2026-02-05",
    "2026-03-05",
  ]);
  expect(annual_summary).toEqual({
    opening_balance: 1000,
    total_inflows: 500,
    total_outflows: 2400.4,
    closing_balance: -900.4,
  });
  // Only the two rents still ahead count: 1200.20 / 3 rounds to 400.07, and three times the
  // rounded average is 1200.21, a cent more. The lowest closing is below zero, so the effective
  // buffer is 0.
  expect(buffer_analysis).toEqual({
    effective_minimum_cash_buffer: 0,
    recommended_minimum_cash_buffer: 1200.21,
    average_monthly_committed_outflows: 400.07,
  });
});

test("late instalments may be paid in the first month", () => {
  const { buckets, arrears_summary } = projectTreasury(prospects, {
    months: 1,
    arrears: "first_month",
  });
  // Both late rents now fall in March: 1000 + 500 - 1200.20 = 299.80.
  expect(buckets[0]).toMatchObject({ total_outflows: 1200.2, closing_balance: 299.8 });
  expect(arrears_summary.items).toEqual([]);
});

/*
 * Runs depreciationPlan with exercises from exerciseHolding and compares the last day and the
 * amount of each period. The helper takes euros, hands cents to the plan and turns the result back
 * into euros. The plans of the table are worked out while the table is built, before its tests
 * run.
 */
import { expect, test } from "vitest";
import { type DepreciationTerms, depreciationPlan, type Posted } from "./depreciation";
import { type ExerciseRules, exerciseHolding } from "./exercise";
import { toCents, toEuros } from "./money";

const closing = (closingMonth: number, closingDay: number): ExerciseRules => ({
  closingMonth,
  closingDay,
  creationDate: undefined,
});

function plan(
  base: number,
  acquired: string,
  months: number,
  more: Partial<DepreciationTerms> = {},
  rules = closing(12, 31),
  posted?: Posted,
) {
  // Spread last, so that a row can replace the method or the day of disposal.
  const terms = { method: "LINEAR" as const, disposed: undefined, ...more };
  return depreciationPlan(
    { base: toCents(base), acquired, months, ...terms },
    (day) => exerciseHolding(day, rules),
    posted,
  ).map(({ end, amount }) => [end, toEuros(amount)]);
}

// Amounts follow months of 30 days. From 16 July to 31 December are 165 days: 3600 × 165 / 1080 =
// 550. Each year takes its share of what is left, so cents even out: 666.67 over two years gives
// 333.34, then 333.33. Declining over 60 months takes 35 % a year (12 / 60 × 1.75) until an even
// share is more: with two years left, half of 2746.25.
test.each([
  [
    "from the first day on",
    plan(3600, "2024-01-01", 36),
    [
      ["2024-12-31", 1200],
      ["2025-12-31", 1200],
      ["2026-12-31", 1200],
    ],
  ],
  [
    "in the middle of a year",
    plan(3600, "2024-07-16", 36),
    [
      ["2024-12-31", 550],
      ["2025-12-31", 1200],
      ["2026-12-31", 1200],
      ["2027-07-15", 650],
    ],
  ],
  [
    "cents end in the last year",
    plan(1000, "2024-01-01", 36),
    [
      ["2024-12-31", 333.33],
      ["2025-12-31", 333.34],
      ["2026-12-31", 333.33],
    ],
  ],
  [
    "an exercise that closes in June",
    plan(1200, "2024-04-01", 12, {}, closing(6, 30)),
    [
      ["2024-06-30", 300],
      ["2025-03-31", 900],
    ],
  ],
  [
    "bought on the last day of February",
    plan(360, "2024-02-29", 12),
    [
      ["2024-12-31", 302],
      ["2025-02-27", 58],
    ],
  ],
  [
    "sold on the way",
    plan(3600, "2024-01-01", 36, { disposed: "2025-06-30" }),
    [
      ["2024-12-31", 1200],
      ["2025-06-30", 600],
    ],
  ],
  [
    "sold before its first exercise ends: 166 days, rounded once",
    plan(1200, "2024-12-15", 36, { disposed: "2025-05-31" }, closing(6, 30)),
    [["2025-05-31", 184.44]],
  ],
  [
    "declining, then even",
    plan(10000, "2024-01-01", 60, { method: "DECLINING" }),
    [
      ["2024-12-31", 3500],
      ["2025-12-31", 2275],
      ["2026-12-31", 1478.75],
      ["2027-12-31", 1373.13],
      ["2028-12-31", 1373.12],
    ],
  ],
  [
    "declining from the purchase's month on, in five years all the same",
    plan(10000, "2024-10-20", 60, { method: "DECLINING" }),
    [
      ["2024-12-31", 875],
      ["2025-12-31", 3193.75],
      ["2026-12-31", 2075.94],
      ["2027-12-31", 1927.66],
      ["2028-12-31", 1927.65],
    ],
  ],
])("%s", (_, found, expected) => {
  expect(found).toEqual(expected);
});

test("what was posted stays, and the rest goes on from there", () => {
  const posted = { amount: toCents(550), end: "2024-12-31" };
  // 3050 are left for 915 days, so a full year still takes 1200, as in the plan without anything
  // posted.
  expect(plan(3600, "2024-07-16", 36, {}, closing(12, 31), posted)).toEqual(
    plan(3600, "2024-07-16", 36).slice(1),
  );
});

/*
 * Compares the periods a calendar should have with those that exist, from a fixed day and without
 * a database. Each test of planPeriods starts from a full monthly plan, marks some periods as
 * fixed and changes the VAT regime; exercisesSince is tried on its own.
 */
import { expect, test } from "vitest";
import type { CalendarRules, PlannedPeriod } from "./calendar";
import { exercisesSince, planPeriods } from "./plan";

const monthly: CalendarRules = {
  closingMonth: 12,
  closingDay: 31,
  vatRegime: "MENSUEL",
  corporateTax: false,
  creationDate: "2026-01-01",
};
const today = "2026-05-10";

/**
 * Planning against an empty list yields the whole calendar, which then serves as the existing one.
 * The callback decides which periods count as worked on.
 */
function planned(rules: CalendarRules, fixed: (period: PlannedPeriod) => boolean) {
  return planPeriods(today, rules, []).add.map((period, index) => ({
    ...period,
    id: `per_${index}`,
    fixed: fixed(period),
  }));
}

test("the same settings change nothing", () => {
  const existing = planned(monthly, () => false);
  expect(planPeriods(today, monthly, existing)).toEqual({ add: [], remove: [] });
});

test("after a change to quarters, worked months stay with their whole quarter", () => {
  const existing = planned(
    monthly,
    ({ type, start }) => type === "EXERCICE" || start === "2026-02-01",
  );
  const { add, remove } = planPeriods(today, { ...monthly, vatRegime: "TRIMESTRIEL" }, existing);
  // February is fixed, so the first quarter is not added and January stays too, although nobody
  // worked on it. April to December give way to three quarters.
  expect(add.map(({ start }) => start)).toEqual(["2026-04-01", "2026-07-01", "2026-10-01"]);
  expect(remove.map(({ start }) => start)).toEqual(
    existing.slice(1).flatMap(({ start }) => (start < "2026-04-01" ? [] : start)),
  );
});

test("the exemption from VAT takes unworked VAT periods away", () => {
  const existing = planned(monthly, ({ type }) => type === "EXERCICE");
  const { add, remove } = planPeriods(today, { ...monthly, vatRegime: "FRANCHISE" }, existing);
  expect(add).toEqual([]);
  // The twelve months go; the exercise is fixed and stays.
  expect(remove).toHaveLength(12);
});

test("exercises missed while the application was closed follow without a gap", () => {
  const last = { start: "2023-04-01", end: "2023-12-31" };
  // The short exercise ends on 31 December 2023, so full years follow from the next day up to the
  // one that holds the given date.
  expect(
    exercisesSince([last], "2026-01-01", monthly).map(({ start, end }) => [start, end]),
  ).toEqual([
    ["2024-01-01", "2024-12-31"],
    ["2025-01-01", "2025-12-31"],
    ["2026-01-01", "2026-12-31"],
  ]);
  // The last day of an exercise still belongs to it, so nothing follows yet.
  expect(exercisesSince([last], "2023-12-31", monthly)).toEqual([]);
});

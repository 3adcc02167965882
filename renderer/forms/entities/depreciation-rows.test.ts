/*
 * Checks the rows of the depreciation table, yearly and monthly, and the terms and texts around
 * them. The cases share one asset of 10 000 over 60 months and vary a single term of it or the
 * closing date.
 */
import { expect, test } from "vitest";
import {
  depreciationRows,
  formatDuration,
  missingTerms,
  readAssetTerms,
} from "./depreciation-rows";

const years = { closingMonth: 12, closingDay: 31, creationDate: undefined };
const asset = (more: object = {}) =>
  readAssetTerms({
    acquisition_amount: "10 000",
    acquisition_date: "2026-07-15",
    useful_life_months: "60",
    ...more,
  });

// A full linear year is 2000. The first one counts 166 days of 360, which gives 922.22, and the
// last takes the remaining 1077.78. The declining plan ends in two equal years that share the
// 3485.62 still left.
test.each([
  [asset(), [922.22, 2000, 2000, 2000, 2000, 1077.78]],
  [asset({ depreciation_method: "DECLINING" }), [1750, 2887.5, 1876.88, 1742.81, 1742.81]],
])("the plan on screen is the one that is booked", (terms, amounts) => {
  const rows = depreciationRows(terms, years, "year");
  expect(rows.map(({ dotation }) => dotation)).toEqual(amounts);
  expect(rows.at(-1)).toMatchObject({ cumul: 10_000, vnc: 0 });
});

test("what left the company loses nothing after that day", () => {
  const rows = depreciationRows(asset({ disposal_date: "2027-06-30" }), years, "year");
  expect(rows.map(({ dotation }) => dotation)).toEqual([922.22, 1000]);
});

// With a closing on 30 June, May and June 2026 make the first exercise. Its 333.33 can't be halved
// in cents, so the months get 166.67 and 166.66.
test("months add up to their year, and years bear the name of their closing", () => {
  const rules = { ...years, closingMonth: 6, closingDay: 30 };
  const [first] = depreciationRows(asset({ acquisition_date: "2026-05-01" }), rules, "year");
  const months = depreciationRows(asset({ acquisition_date: "2026-05-01" }), rules, "month");
  expect(first).toMatchObject({ period: "2026", dotation: 333.33 });
  expect(months.slice(0, 2).map(({ dotation }) => dotation)).toEqual([166.67, 166.66]);
  expect(months.at(-1)?.vnc).toBe(0);
});

test("a plan says what it lacks", () => {
  expect(missingTerms(readAssetTerms({ acquisition_date: "2026-01-01" }))).toEqual([
    "montant",
    "durée",
  ]);
  // A residual value equal to the amount leaves a base of 0, hence no rows.
  expect(depreciationRows(asset({ residual_value: 10_000 }), years, "year")).toEqual([]);
  expect([6, 12, 18, 24].map(formatDuration)).toEqual(["6 mois", "1 an", "1 an 6 mois", "2 ans"]);
});

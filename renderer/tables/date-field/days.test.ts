/*
 * Checks the date field's pure functions: reading typed text, the limits, the month a calendar
 * opens on, its grid and the turning of months. Days are ISO texts throughout, so expected values
 * are compared as plain strings.
 */
import { expect, test } from "vitest";
import { addMonths, todayIso } from "../../../platform/accounting/records/days";
import {
  calendarCells,
  formatDisplay,
  monthFromIso,
  moveMonth,
  parseDisplayDate,
  readLimits,
  withinBounds,
} from "./days";

// Two-digit years fall in either century: 26 is 2026, 85 is 1985. "jui" begins both juin and
// juillet, so it gives nothing.
test.each([
  ["1/2/2024", "2024-02-01"],
  [" 01/02/2024 ", "2024-02-01"],
  ["2024-02-01", "2024-02-01"],
  ["01022024", "2024-02-01"],
  ["1022024", undefined],
  ["29/02/2024", "2024-02-29"],
  ["  ", ""],
  ["29/02/2023", undefined],
  ["31/04/2024", undefined],
  ["00/01/2024", undefined],
  ["01/13/2024", undefined],
  ["01/01/0099", undefined],
  ["28/12/26", "2026-12-28"],
  ["28.12.2026", "2026-12-28"],
  ["28 12 2026", "2026-12-28"],
  ["28-12-26", "2026-12-28"],
  ["281226", "2026-12-28"],
  ["1/1/85", "1985-01-01"],
  ["31/04/26", undefined],
  ["28/12", undefined],
  ["1er février 2024", "2024-02-01"],
  ["3 nov. 2026", "2026-11-03"],
  ["15 Aout 26", "2026-08-15"],
  ["1 jui 2026", undefined],
  ["31 avril 2026", undefined],
])("typing %j means %j", (typed, iso) => {
  // Empty text and undefined are kept apart: the first is a value to commit, the second is no day.
  expect(parseDisplayDate(typed)).toBe(iso);
});

test("limits count themselves in, may be written either way, and an unreadable one is none", () => {
  const limits = readLimits({ min: "5/11/2026", max: "2026-11-20" });
  const isAllowed = (iso: string) => withinBounds(iso, limits);
  // The empty text at the end is allowed, since a cleared field breaks no limit.
  expect(["2026-11-04", "2026-11-05", "2026-11-20", "2026-11-21", ""].map(isAllowed)).toEqual([
    false,
    true,
    true,
    false,
    true,
  ]);
  expect(withinBounds("1990-01-01", readLimits({ min: "hier" }))).toBe(true);
});

test("a calendar opens on its day, else on today as near as the limits allow", () => {
  expect(monthFromIso("2024-02-01", {})).toEqual({ year: 2024, month: 2 });
  // Without a day of its own, the calendar takes today, held back here to the maximum.
  expect(monthFromIso("", { max: "2001-05-31" })).toEqual({ year: 2001, month: 5 });
  expect(monthFromIso("x", { min: "2999-12-01" })).toEqual({ year: 2999, month: 12 });
  const [year, month] = todayIso().split("-").map(Number);
  expect(monthFromIso("", {})).toEqual({ year, month });
});

// April 2024 begins on a Monday, so nothing comes before it. September begins on a Sunday, the
// longest lead: six days of August. Both have 30 days, which the last check relies on.
test.each([
  [{ year: 2024, month: 4 }, "2024-04-01", "2024-05-12"],
  [{ year: 2024, month: 9 }, "2024-08-26", "2024-10-06"],
])("the grid of %j goes from %s to %s", (month, first, last) => {
  const cells = calendarCells(month);
  expect(cells).toHaveLength(42);
  expect([cells[0]?.iso, cells[41]?.iso]).toEqual([first, last]);
  expect(cells.filter((cell) => !cell.outside)).toHaveLength(30);
});

test("months turn across years and keep the day where they have it", () => {
  // Counted in months from year 0, December 2026 is 24323; one more is 24324, which is 2027 times
  // 12 with nothing left, so January.
  expect(moveMonth({ year: 2026, month: 12 }, 1)).toEqual({ year: 2027, month: 1 });
  expect(moveMonth({ year: 2026, month: 1 }, -1)).toEqual({ year: 2025, month: 12 });
  expect(addMonths("2024-01-31", 1)).toBe("2024-02-29");
  expect(formatDisplay("2024-02-01")).toBe("01/02/2024");
});

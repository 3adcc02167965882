/*
 * Checks on literal dates how months are counted and toggled, and how a change to a date filter
 * fills or empties it.
 */
import { expect, test } from "vitest";
import { changedDates, dayRange, monthTree, toggleYear } from "./months";

/**
 * Out of order on purpose for sorting, with a time, a month 13, a bare year and a missing cell
 * among them.
 */
const dates = ["2026-01-31", "2025-12-01", "2026-01-02T08:00", "2025-13-01", "2025", null];

test("months are counted by year, and dates too short for one are left out", () => {
  expect(monthTree(dates)).toEqual([
    {
      year: "2025",
      count: 2,
      months: [
        { key: "2025-12", label: "Décembre", count: 1 },
        { key: "2025-13", label: "13", count: 1 },
      ],
    },
    { year: "2026", count: 2, months: [{ key: "2026-01", label: "Janvier", count: 2 }] },
  ]);
  // "2025" has no day and is passed over; compared as text it would otherwise come first.
  expect(dayRange(dates)).toEqual({ first: "2025-12-01", last: "2026-01-31" });
  expect(dayRange(["2025"])).toEqual({ first: undefined, last: undefined });
});

test("a year takes all its months, or lets go of them when it had all", () => {
  const [year] = monthTree(["2025-01-01", "2025-02-01"]);
  if (!year) throw new Error("no year");
  // 2025 is only partly chosen, so the first toggle adds February; the month of 2024 stays through
  // both.
  const some = new Set(["2024-06", "2025-01"]);
  const all = toggleYear(some, year);
  expect([...all].sort()).toEqual(["2024-06", "2025-01", "2025-02"]);
  expect([...toggleYear(all, year)]).toEqual(["2024-06"]);
  // The set passed in is left as it was.
  expect(some.size).toBe(2);
});

test("a range open at one end takes the data's own day; an empty filter is none", () => {
  const data = { first: "2025-12-01", last: "2026-01-31" };
  const from = changedDates(undefined, { from: "2026-01-01" }, data);
  expect(from).toMatchObject({ from: "2026-01-01", to: "2026-01-31" });
  // An emptied start falls back to the data's first day because the end is still set.
  expect(changedDates(from ?? undefined, { from: "" }, data)).toMatchObject({
    from: "2025-12-01",
    to: "2026-01-31",
  });
  expect(changedDates(undefined, { months: new Set() }, data)).toBeNull();
});

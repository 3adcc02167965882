/*
 * Turns the cells of a date column into what the date filter shows, and merges the user's changes
 * into the filter. Dates stay text throughout: in ISO form their alphabetical order is the order
 * in time, and slices give month and day. The toggles return new sets, which the caller passes as
 * a change to `changedDates` to get the next filter.
 */
import { monthTitles } from "../../../platform/accounting/records/months";
import type { DateFilter } from "./filters";

interface MonthCount {
  /** As "2026-11". */
  readonly key: string;
  readonly label: string;
  readonly count: number;
}

export interface YearCount {
  readonly year: string;
  readonly months: readonly MonthCount[];
  /**
   * Rows, not months: the sum of the months' counts.
   */
  readonly count: number;
}

/**
 * Both ends are undefined when no cell holds a full day.
 */
interface DayRange {
  readonly first?: string | undefined;
  readonly last?: string | undefined;
}

/**
 * "2026-11" gives "11" and so the title at index 10. A month without a title, such as "13", keeps
 * its digits.
 */
function monthLabel(key: string): string {
  const digits = key.slice(5);
  return monthTitles[Number(digits) - 1] ?? digits;
}

/**
 * Missing cells must go before they become text: "undefined" is long enough to be cut to seven
 * letters and counted as a month.
 */
const datesAmong = (values: readonly unknown[]) =>
  values.filter((value) => value !== undefined && value !== null).map(String);

/** The months in which a column has dates, by year, with how many rows each. */
export function monthTree(values: readonly unknown[]): YearCount[] {
  const counts = new Map<string, number>();
  for (const date of datesAmong(values)) {
    const key = date.slice(0, 7);
    if (key.length === 7) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  const years = new Map<string, MonthCount[]>();
  // A `Map` keeps the order of insertion, so this one sort puts both the years and the months
  // within them in order.
  for (const [key, count] of [...counts].sort(([a], [b]) => (a < b ? -1 : 1))) {
    const year = key.split("-", 1)[0] ?? key;
    const months = years.get(year) ?? [];
    years.set(year, [...months, { key, label: monthLabel(key), count }]);
  }
  return [...years].map(([year, months]) => ({
    year,
    months,
    count: months.reduce((sum, month) => sum + month.count, 0),
  }));
}

export function dayRange(values: readonly unknown[]): DayRange {
  let first: string | undefined;
  let last: string | undefined;
  for (const date of datesAmong(values)) {
    const day = date.slice(0, 10);
    // A bare "2025" would sort before any day of that year and become the first.
    if (day.length < 10) continue;
    if (first === undefined || day < first) first = day;
    if (last === undefined || day > last) last = day;
  }
  return { first, last };
}

/** All months of the year chosen, or none of them when they all were. */
export function toggleYear(chosen: ReadonlySet<string>, { months }: YearCount): Set<string> {
  // Settled before the loop, so that all months go the same way.
  const isWhole = months.every(({ key }) => chosen.has(key));
  const next = new Set(chosen);
  for (const { key } of months) isWhole ? next.delete(key) : next.add(key);
  return next;
}

export function toggleKey(chosen: ReadonlySet<string>, key: string): Set<string> {
  const next = new Set(chosen);
  // `delete` tells whether the key was there, so a single call decides between removing and
  // adding.
  if (!next.delete(key)) next.add(key);
  return next;
}

/** The filter with a change in it. A range open at one end takes the data's own day there. */
export function changedDates(
  filter: DateFilter | undefined,
  change: Partial<DateFilter>,
  data: DayRange,
): DateFilter | null {
  // A field named in the change wins even when it is empty; one not named keeps its old value.
  const { months, from, to } = { ...filter, ...change };
  // An open end is filled only if the other is set: from 2026-12-01 with data up to 2026-12-24
  // gives that day as the end. With both empty there is no range.
  const next: DateFilter = {
    type: "date",
    months: months?.size ? months : undefined,
    from: from || (to && data.first) || undefined,
    to: to || (from && data.last) || undefined,
  };
  return next.months || next.from || next.to ? next : null;
}

import {
  addDays,
  type Day,
  dayOf,
  formatDay,
  isDay,
  readDay,
  todayIso,
} from "../../../platform/accounting/records/days";

export interface Month {
  readonly year: number;
  /** January is 1. */
  readonly month: number;
}

export interface Limits {
  readonly min?: string | undefined;
  readonly max?: string | undefined;
}

/** The ISO day of a typed text; empty text stays empty, and what is no day gives nothing. */
export const parseDisplayDate = (text: string, reading?: { shortYears: boolean }) =>
  text.trim() === "" ? "" : readDay(text, reading);

const isMeant = (iso: string) => isDay(iso) && iso >= "0100";

export const formatDisplay = (text: string): string =>
  isMeant(text.trim()) ? formatDay(text.trim()) : text;

/** Months too, where no number of a piece may look like one: "2026-11" is 11/2026. */
export const formatDayOrMonth = (text: string): string =>
  formatDisplay(text).replace(/^(\d{4})-(0[1-9]|1[0-2])$/, "$2/$1");

/** Limits as they are written by callers; one that is no day limits nothing. */
export const readLimits = ({ min, max }: Limits): Limits => ({
  min: parseDisplayDate(min ?? "") || undefined,
  max: parseDisplayDate(max ?? "") || undefined,
});

export const withinBounds = (iso: Day, { min, max }: Limits) =>
  iso === "" || ((!min || iso >= min) && (!max || iso <= max));

export function clampIso(iso: Day, { min, max }: Limits): Day {
  if (min && iso < min) return min;
  return max && iso > max ? max : iso;
}

/** The month that a calendar opens on. */
export function monthFromIso(iso: string, limits: Limits): Month {
  const shown = isMeant(iso.trim()) ? iso.trim() : clampIso(todayIso(), limits);
  return { year: Number(shown.slice(0, 4)), month: Number(shown.slice(5, 7)) };
}

export function moveMonth({ year, month }: Month, months: number): Month {
  const count = year * 12 + month - 1 + months;
  return { year: Math.floor(count / 12), month: (count % 12) + 1 };
}

interface CalendarCell {
  readonly iso: Day;
  readonly day: number;
  /** It belongs to a neighbouring month. */
  readonly outside: boolean;
}

/** Six weeks, from the Monday on or before the first of the month. */
export function calendarCells({ year, month }: Month): CalendarCell[] {
  const first = dayOf(year, month, 1);
  const offset = (new Date(first).getUTCDay() + 6) % 7;
  return Array.from({ length: 42 }, (_, index) => {
    const iso = addDays(first, index - offset);
    return { iso, day: Number(iso.slice(8)), outside: iso.slice(0, 7) !== first.slice(0, 7) };
  });
}

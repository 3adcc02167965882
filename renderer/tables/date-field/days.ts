/** Days travel as ISO text, "2026-11-24", and so compare as text; people see 24/11/2026. */
export interface Day {
  readonly year: number;
  /** January is 1. */
  readonly month: number;
  readonly day: number;
}

export type Month = Omit<Day, "day">;

export interface Limits {
  readonly min?: string | undefined;
  readonly max?: string | undefined;
}

const ISO_DAY = /^(\d{4})-(\d{2})-(\d{2})$/;
const TYPED_DAY = /^(\d{1,2})\/(\d{1,2})\/(\d{4})$/;

const digits = (value: number, length: number) => String(value).padStart(length, "0");

const isoOf = ({ year, month, day }: Day) =>
  `${digits(year, 4)}-${digits(month, 2)}-${digits(day, 2)}`;

const daysIn = ({ year, month }: Month) => new Date(Date.UTC(year, month, 0)).getUTCDate();

function realDay(year: number, month: number, day: number): Day | undefined {
  const isReal = year >= 100 && month >= 1 && month <= 12 && day >= 1;
  return isReal && day <= daysIn({ year, month }) ? { year, month, day } : undefined;
}

function parseIsoDate(text: string): Day | undefined {
  const [, year, month, day] = ISO_DAY.exec(text.trim()) ?? [];
  return realDay(Number(year), Number(month), Number(day));
}

/** The ISO day of a typed text; empty text stays empty, and what is no day gives nothing. */
export function parseDisplayDate(text: string): string | undefined {
  const typed = text.trim();
  if (typed === "" || parseIsoDate(typed)) return typed;
  const [, day, month, year] = TYPED_DAY.exec(typed) ?? [];
  const real = realDay(Number(year), Number(month), Number(day));
  return real && isoOf(real);
}

export function formatDisplay(text: string): string {
  const read = parseIsoDate(text);
  return read ? `${digits(read.day, 2)}/${digits(read.month, 2)}/${read.year}` : text;
}

/** Months too, where no number of a piece may look like one: "2026-11" is 11/2026. */
export const formatDayOrMonth = (text: string): string =>
  formatDisplay(text).replace(/^(\d{4})-(0[1-9]|1[0-2])$/, "$2/$1");

export function todayIso(): string {
  const now = new Date();
  return isoOf({ year: now.getFullYear(), month: now.getMonth() + 1, day: now.getDate() });
}

/** Limits as they are written by callers; one that is no day limits nothing. */
export const readLimits = ({ min, max }: Limits): Limits => ({
  min: parseDisplayDate(min ?? "") || undefined,
  max: parseDisplayDate(max ?? "") || undefined,
});

export const withinBounds = (iso: string, { min, max }: Limits) =>
  iso === "" || ((!min || iso >= min) && (!max || iso <= max));

export function clampIso(iso: string, { min, max }: Limits): string {
  if (min && iso < min) return min;
  return max && iso > max ? max : iso;
}

/** The month that a calendar opens on. */
export function monthFromIso(iso: string, limits: Limits): Month {
  const shown = parseIsoDate(iso) ? iso.trim() : clampIso(todayIso(), limits);
  return { year: Number(shown.slice(0, 4)), month: Number(shown.slice(5, 7)) };
}

export function moveDay(iso: string, days: number): string {
  const date = new Date(iso);
  date.setUTCDate(date.getUTCDate() + days);
  return date.toISOString().slice(0, 10);
}

export function moveMonth({ year, month }: Month, months: number): Month {
  const count = year * 12 + month - 1 + months;
  return { year: Math.floor(count / 12), month: (count % 12) + 1 };
}

/** The same day of another month, or its last one. */
export function moveDayByMonths(iso: string, months: number): string {
  const from = parseIsoDate(iso);
  if (!from) return iso;
  const month = moveMonth(from, months);
  return isoOf({ ...month, day: Math.min(from.day, daysIn(month)) });
}

interface CalendarCell {
  readonly iso: string;
  readonly day: number;
  /** It belongs to a neighbouring month. */
  readonly outside: boolean;
}

/** Six weeks, from the Monday on or before the first of the month. */
export function calendarCells(view: Month): CalendarCell[] {
  const first = isoOf({ ...view, day: 1 });
  const offset = (new Date(first).getUTCDay() + 6) % 7;
  return Array.from({ length: 42 }, (_, index) => {
    const iso = moveDay(first, index - offset);
    return { iso, day: Number(iso.slice(8)), outside: iso.slice(0, 7) !== first.slice(0, 7) };
  });
}

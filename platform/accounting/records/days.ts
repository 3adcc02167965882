import { monthNames } from "./months";
import { withoutAccents } from "./names";

/** Calendar days as texts `YYYY-MM-DD`: they compare as they stand and know no time zone. */
export type Day = string;

function utc(day: Day): Date {
  return new Date(`${day}T00:00:00Z`);
}

function fromUtc(date: Date): Day {
  return date.toISOString().slice(0, 10);
}

/** The day on the user's calendar: soon after midnight in Paris, UTC still has the one before. */
export function localDay(moment: Date): Day {
  return dayOf(moment.getFullYear(), moment.getMonth() + 1, moment.getDate());
}

/** "2026" of 1 January 2027. */
export const yearBefore = (day: Day): string => addDays(day, -1).slice(0, 4);

export const todayIso = (): Day => localDay(new Date());

export function isDay(value: string): boolean {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(value)) return false;
  const date = utc(value);
  return !Number.isNaN(date.getTime()) && fromUtc(date) === value;
}

/** Some programs write 31/12/9999 for "none": no company has an exercise then. */
export const isOfOurTime = (value: string): boolean => isDay(value) && value < "2200";

const SIGNED_DAY = /^(\d{1,2})[\s./-]+(\d{1,2})[\s./-]+(\d{4}|\d{2})$/;
/** By people who leave the signs to the program. */
const DIGITS_OF_DAY = /^(\d{2})(\d{2})(\d{4}|\d{2})$/;
const NAMED_MONTH = /^(\d{1,2})(?:er)?\s+([a-z]{3,9})\.?\s+(\d{4}|\d{2})$/i;
const MONTHS = monthNames.map(withoutAccents);

/** "3 nov. 2026" with its month as a number; "jui" is two months. */
function withMonthAsNumber(text: string): string {
  const [, day, name, year] = NAMED_MONTH.exec(withoutAccents(text)) ?? [];
  if (!name) return text;
  const [month, another] = MONTHS.filter((month) => month.startsWith(name.toLowerCase()));
  return month && !another ? `${day}/${MONTHS.indexOf(month) + 1}/${year}` : text;
}

/** A day as people write it in France: "28/12/2026", "28.12.26", "28 déc. 2026". Short years are those from 1970 to 2069. */
export function readDay(text: string, { shortYears = true } = {}): Day | undefined {
  const written = withMonthAsNumber(text.trim());
  const [, day, month, year = ""] = SIGNED_DAY.exec(written) ?? DIGITS_OF_DAY.exec(written) ?? [];
  if (year.length === 2 && !shortYears) return undefined;
  const century = year.length === 2 ? (year < "70" ? "20" : "19") : "";
  const iso = year
    ? `${century}${year}-${month?.padStart(2, "0")}-${day?.padStart(2, "0")}`
    : written;
  // A year before 100 is a short one, typed with zeros.
  return isDay(iso) && iso >= "0100" ? iso : undefined;
}

export function addDays(day: Day, count: number): Day {
  const date = utc(day);
  date.setUTCDate(date.getUTCDate() + count);
  return fromUtc(date);
}

/** The day in another month; a day that this month lacks becomes its last one. */
export function addMonths(day: Day, count: number): Day {
  const date = utc(day);
  const index = date.getUTCFullYear() * 12 + date.getUTCMonth() + count;
  return dayOf(Math.floor(index / 12), (index % 12) + 1, date.getUTCDate());
}

/** `month` counts from 1; a day beyond the month's end becomes its last one. */
export function dayOf(year: number, month: number, day: number): Day {
  const last = new Date(Date.UTC(year, month, 0)).getUTCDate();
  return fromUtc(new Date(Date.UTC(year, month - 1, Math.min(day, last))));
}

export function startOfMonth(day: Day): Day {
  return `${day.slice(0, 8)}01`;
}

export function endOfMonth(day: Day): Day {
  return dayOf(Number(day.slice(0, 4)), Number(day.slice(5, 7)), 31);
}

/** Negative when `to` comes first. */
export function daysBetween(from: Day, to: Day): number {
  return (utc(to).getTime() - utc(from).getTime()) / 86_400_000;
}

export const later = (one: Day, other: Day): Day => (one > other ? one : other);
export const earlier = (one: Day, other: Day): Day => (one < other ? one : other);

/** Both days included, each month of 30 days. */
export function accountingDays(start: Day, end: Day): number {
  const count = (day: Day) => {
    const [year = 0, month = 0, date = 0] = day.split("-").map(Number);
    const last = dayOf(year, month, 31) === day;
    return { months: year * 12 + month, date: last ? 30 : Math.min(date, 30) };
  };
  const from = count(start);
  const to = count(end);
  const first = start.endsWith("-31") ? 30 : Number(start.slice(8));
  return (to.months - from.months) * 30 + to.date - Math.min(first, 30) + 1;
}

/** "31/12/2026" */
export function formatDay(day: Day): string {
  return `${day.slice(8, 10)}/${day.slice(5, 7)}/${day.slice(0, 4)}`;
}

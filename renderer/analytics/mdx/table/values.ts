import { formatAmount, frenchNumbers } from "../../../tables/amount";
import { formatDayOrMonth } from "../../../tables/date-field/days";

const whole = frenchNumbers({ maximumFractionDigits: 0 });

/** How the numbers of a column are written, by the word that its view gives it. */
const numberFormats: ReadonlyMap<string, (value: number) => string> = new Map([
  ["euro", frenchNumbers({ style: "currency", currency: "EUR" })],
  ["currency", frenchNumbers({ style: "currency", currency: "EUR" })],
  [
    "percent",
    frenchNumbers({ style: "percent", minimumFractionDigits: 1, maximumFractionDigits: 1 }),
  ],
  ["days", (value: number) => `${whole(value)} j`],
  ["km", (value: number) => `${whole(value)}\u00a0km`],
  ["integer", whole],
  ["number", frenchNumbers({ maximumFractionDigits: 2 })],
  ["amount", formatAmount],
]);

export const isNumberType = (type: string | undefined) => numberFormats.has(type ?? "");

const isoDay = /^\d{4}-\d{2}-\d{2}/;

export const isDate = (value: unknown): value is string =>
  typeof value === "string" && isoDay.test(value);

/** "05/03/2024", whatever time of that day it was, and "03/2024" for a month. */
const formatDateCell = (value: unknown) =>
  formatDayOrMonth(isDate(value) ? value.slice(0, 10) : String(value ?? ""));

/** Numbers, and texts that are one: some answers write amounts that way. */
export function toNumber(value: unknown): number {
  if (typeof value === "string") return value.trim() === "" ? Number.NaN : Number(value);
  return typeof value === "number" ? value : Number.NaN;
}

/** A cell as people read it; what is no number stays what it is. */
export function formatTableValue(value: unknown, type = "amount"): string {
  if (type === "date") return formatDateCell(value);
  const number = toNumber(value);
  const format = numberFormats.get(type) ?? formatAmount;
  return Number.isNaN(number) ? String(value ?? "") : format(number);
}

/** Millionths: enough for shares and quantities, and whole numbers add up exactly. */
const finest = 1e6;

/** What is no number counts for nothing. */
export const sumOf = (values: readonly unknown[]): number =>
  values
    .map(toNumber)
    .filter((value) => Math.abs(value) < 1e12)
    .reduce((sum, value) => sum + Math.round(value * finest), 0) / finest;

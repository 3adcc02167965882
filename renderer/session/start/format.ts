/*
 * Turns amounts and due days into short French texts, with separate marks for a missing value and
 * an awaited one. The amount formatter also decides whether other income is worth telling, by
 * comparing texts as the reader would see them.
 */
import { daysBetween } from "../../../platform/accounting/records/days";

const NONE = "—";
const WAITING = "...";
const whole = new Intl.NumberFormat("fr-FR", { maximumFractionDigits: 0 });
const short = new Intl.NumberFormat("fr-FR", { maximumFractionDigits: 1 });

/** An amount for a glance: "412,6 k€". */
export function formatCompactAmount(value: number | undefined, isLoading = false): string {
  if (value === undefined) return isLoading ? WAITING : NONE;
  // The size picks the unit and the sign is put back in front, so losses are shortened just like
  // gains.
  const amount = Math.abs(value);
  const sign = value < 0 ? "\u2212" : "";
  if (amount >= 1_000_000) return `${sign}${short.format(amount / 1_000_000)}\u00a0M€`;
  // Not "1 000 k€" just below a million.
  if (amount >= 999_950) return `${sign}1\u00a0M€`;
  if (amount >= 1000) return `${sign}${short.format(amount / 1000)}\u00a0k€`;
  const euros = whole.format(amount);
  // -0.4 rounds to "0" and must not read as minus zero.
  return euros === "0" ? "0\u00a0€" : `${sign}${euros}\u00a0€`;
}

interface YearFigures {
  readonly revenue: number | null;
  readonly expenses: number | null;
  readonly result: number | null;
}

/** What the result counts beside sales (an insurer's money, aid), where the figures seem not to add up without it. */
export function otherIncome({ revenue, expenses, result }: YearFigures): string | undefined {
  if (revenue === null || expenses === null || result === null) return undefined;
  const left = revenue - expenses;
  // Compared as shown: 8 000 and 8 002 both read "8 k€", so a gap of 2 stays untold.
  return formatCompactAmount(left) === formatCompactAmount(result)
    ? undefined
    : formatCompactAmount(result - left);
}

export function formatDueDistance(day: string | undefined, today: string, isLoading = false) {
  if (!day) return isLoading ? WAITING : NONE;
  const days = daysBetween(today, day);
  return days === 0 ? "auj." : `${Math.abs(days)} j`;
}

/**
 * Days written as YYYY-MM-DD sort as text in the order of the calendar. Today itself is not yet
 * late.
 */
export const dueDistanceLabel = (day: string | undefined, today: string) =>
  day && day < today ? "Échéance dépassée" : "Prochaine échéance";

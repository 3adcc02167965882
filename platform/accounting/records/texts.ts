import type { Day } from "./days";
import { formatAmount, toCents } from "./money";

/** Parts of one line; empty ones are left out. */
export const joined = (...parts: (string | false | null | undefined)[]) =>
  parts.filter(Boolean).join(" · ");

/** Days in French words, whose first of a month is "1er": `Intl` writes "1 décembre". */
export function frenchDays(options: Intl.DateTimeFormatOptions): (moment: Date | number) => string {
  const words = new Intl.DateTimeFormat("fr-FR", options);
  return (moment) => words.format(moment).replace(/\b1(?= \p{L})/u, "1er");
}

/** "5 janv. 2025" */
export const shortDay = frenchDays({ day: "numeric", month: "short", year: "numeric" });

/** The same of a day, which is that day in any time zone. */
export const inFewWords = (day: Day) => shortDay(new Date(`${day}T00:00`));

/** "1 234,56 €" */
export const inEuros = (amount: number) => formatAmount(toCents(amount));

import { monthNames } from "../../../platform/accounting/records/months";
import { plain } from "../events/text";

/** The VAT return that work was for. */
export interface FiscalScope {
  /** "2026-10" */
  readonly month: string;
  readonly form: "CA3" | "TVA";
  readonly label: string;
}

const months = monthNames.map((name, index) => ({
  name,
  key: String(index + 1).padStart(2, "0"),
  pattern: new RegExp(String.raw`\b${plain(name)} (20\d\d)\b`),
}));

/** Reasons name the tax of any invoice; only those for a return tell which one it was. */
export const speaksOfReturn = (reason: string) =>
  /\b(?:ca3|ca12|3310|declaration)\b/.test(plain(reason));

/** What a text on VAT says of its month; of several, the first in the year. */
export function fiscalScopeOf(text: string): FiscalScope | undefined {
  const told = plain(text);
  if (!/\b(?:ca3|ca12|tva|3310|declaration)\b/.test(told)) return undefined;
  for (const { name, key, pattern } of months) {
    const [, year] = pattern.exec(told) ?? [];
    if (!year) continue;
    const form = /\b(?:ca3|3310)\b/.test(told) ? "CA3" : "TVA";
    return { month: `${year}-${key}`, form, label: `${form} ${name} ${year}` };
  }
  return undefined;
}

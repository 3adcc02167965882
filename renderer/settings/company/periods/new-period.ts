/*
 * Holds the choices offered when a period is initialized and turns their values back into readable
 * French. Values are strings throughout, with months padded to two digits, so that year and month
 * can be joined to "YYYY-MM" and split again by the label function.
 */
import { shortMonthNames } from "../../../../platform/accounting/records/months";

/**
 * The const assertion keeps each value as a literal, from which NewPeriodType is derived: a type
 * added here joins the union by itself.
 */
export const INITIALIZE_PERIOD_TYPE_OPTIONS = [
  { value: "TVA", label: "TVA" },
  { value: "EXERCICE", label: "Exercice" },
  { value: "IS_ACOMPTE", label: "Acompte IS" },
  { value: "IS_SOLDE", label: "Solde IS" },
] as const;

export type NewPeriodType = (typeof INITIALIZE_PERIOD_TYPE_OPTIONS)[number]["value"];

/**
 * A type that isn't in the list is shown as it stands.
 */
export const typeLabel = (type: string) =>
  INITIALIZE_PERIOD_TYPE_OPTIONS.find(({ value }) => value === type)?.label ?? type;

/** This year and the six before it. */
export const initializePeriodYearOptions = (currentYear = new Date().getFullYear()) =>
  Array.from({ length: 7 }, (_, back) => {
    // With 2025 as the current year, back runs from 0 to 6 and gives "2025" down to "2019".
    const year = String(currentYear - back);
    return { value: year, label: year };
  });

export const initializePeriodMonthOptions = () =>
  shortMonthNames.map((label, index) => ({ value: String(index + 1).padStart(2, "0"), label }));

/** 2025-03 as "mars 2025". */
export function initializePeriodMonthLabel(periodMonth: string): string {
  // "2025-03" takes the name at index 2. Without a month, as in "2025", Number("") - 1 is -1, no
  // name is found and the empty month is shown before the year.
  const [year, month = ""] = periodMonth.split("-");
  return `${shortMonthNames[Number(month) - 1] ?? month} ${year}`;
}

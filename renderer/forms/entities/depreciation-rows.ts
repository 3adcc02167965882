import { addMonths, endOfMonth, isDay, later } from "../../../platform/accounting/records/days";
import { depreciationPlan } from "../../../platform/accounting/records/depreciation";
import { type ExerciseRules, exerciseHolding } from "../../../platform/accounting/records/exercise";
import { type Cents, subtract, toCents, toEuros } from "../../../platform/accounting/records/money";
import { counted } from "../../foundation/plural";
import { type Fields, textOf } from "../../foundation/values";
import { parseTypedAmount } from "../../tables/amount";
import type { SelectOption } from "./entity-config";

/** What an asset loses in a year or a month, what it has lost by then, and what is left of it. */
interface DepreciationRow {
  readonly period: string;
  readonly dotation: number;
  readonly cumul: number;
  readonly vnc: number;
}

interface AssetTerms {
  readonly amount: number;
  readonly residual: number;
  readonly date: string;
  readonly months: number;
  readonly method: "LINEAR" | "DECLINING";
  /** The day on which it left: nothing is lost after. */
  readonly disposed?: string;
}

const number = (value: unknown) => parseTypedAmount(textOf(value)) ?? 0;

/** What the form of an asset tells so far. */
export const readAssetTerms = (values: Fields): AssetTerms => ({
  amount: number(values.acquisition_amount),
  residual: number(values.residual_value),
  date: isDay(textOf(values.acquisition_date)) ? textOf(values.acquisition_date) : "",
  months: number(values.useful_life_months),
  method: values.depreciation_method === "DECLINING" ? "DECLINING" : "LINEAR",
  ...(isDay(textOf(values.disposal_date)) && { disposed: textOf(values.disposal_date) }),
});

/** What is still missing before there can be a plan. */
export const missingTerms = ({ amount, date, months }: AssetTerms): readonly string[] =>
  [amount > 0 ? "" : "montant", date ? "" : "date", months > 0 ? "" : "durée"].filter(Boolean);

/** The plan that will be booked: one row for each exercise, or for each month of them. */
export function depreciationRows(
  terms: AssetTerms,
  rules: ExerciseRules,
  by: "year" | "month",
): readonly DepreciationRow[] {
  const { method, months, date, disposed } = terms;
  const base = subtract(toCents(terms.amount), toCents(terms.residual));
  if (missingTerms(terms).length > 0 || base <= 0) return [];
  // What founders had before loses nothing until the company is there.
  const acquired = later(date, rules.creationDate ?? "");
  const plan = depreciationPlan({ method, base, acquired, months, disposed }, (day) =>
    exerciseHolding(day, rules),
  );
  const shares = plan.flatMap(({ start, end, amount }) => {
    // A year is named by the day on which its exercise ends.
    const year = exerciseHolding(start, rules).end.slice(0, 4);
    return by === "year" ? [{ period: year, amount }] : monthly(start, end, amount);
  });
  let lost = 0 as Cents;
  return shares.map(({ period, amount }) => {
    lost = (lost + amount) as Cents;
    return {
      period,
      dotation: toEuros(amount),
      cumul: toEuros(lost),
      vnc: toEuros(subtract(base, lost)),
    };
  });
}

/** Equal months that add up to their year. */
function monthly(start: string, end: string, amount: Cents) {
  const names: string[] = [];
  for (let day = endOfMonth(start); day <= endOfMonth(end); day = endOfMonth(addMonths(day, 1))) {
    names.push(day.slice(0, 7));
  }
  const until = (count: number) => Math.round((amount * count) / names.length);
  return names.map((period, index) => ({
    period,
    amount: (until(index + 1) - until(index)) as Cents,
  }));
}

/** "1 an 6 mois" */
export function formatDuration(months: number): string {
  const years = Math.floor(months / 12);
  const rest = months % 12;
  return [years > 0 ? counted(years, "an") : "", rest > 0 || years === 0 ? `${rest} mois` : ""]
    .filter(Boolean)
    .join(" ");
}

/** Up to ten years for equipment, longer ones for what is built. */
export const lifeChoices: readonly SelectOption[] = [
  ...[1, 2, 3, 4, 5, 6, 7, 8, 9, 10],
  ...[15, 20, 25, 30, 40, 50],
].map((years) => ({
  value: String(years * 12),
  label: `${counted(years, "an")} (${years * 12} mois)`,
}));

/** Of a life that is none of them. */
export const lifeLabel = (months: unknown): string => formatDuration(Number(months));

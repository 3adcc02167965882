import type {
  DeductibilityRule,
  RatePattern,
} from "../../../../platform/accounting/records/qualification";
import { expenseWords } from "../../../forms/schema/expense-words";
import { valueLabels } from "../../../forms/schema/value-labels";
import { counted } from "../../../foundation/plural";
import { filterItems } from "../../../kit/list/filter";

/** The first to be tried on top. */
export const byPriority = (rules: readonly DeductibilityRule[] = []) =>
  rules.toSorted((a, b) => b.priority - a.priority);

/** What the manager paid is remembered by the same means, and is no supplier. */
export const suppliersOf = ({ patterns }: Partial<DeductibilityRule>): readonly RatePattern[] =>
  (patterns ?? []).filter(({ category }) => category !== "_paid_by_owner");

export const rateText = ({ default_rate: rate = 100 }: DeductibilityRule) =>
  `${String(rate).replace(".", ",")}%`;

/** "5" and "5,40": cents only where there are any. */
export const euros = (amount: number) =>
  (Number.isInteger(amount) ? String(amount) : amount.toFixed(2)).replace(".", ",");

const bound = (amount: number | null | undefined) =>
  amount === null || amount === undefined ? "?" : euros(amount);

/** "5,45–21,10 €", from the floor to the ceiling. */
export const bracketText = (rule: DeductibilityRule, dash = "–") =>
  `${bound(rule.bracket_floor)}${dash}${bound(rule.bracket_ceiling)}\u00a0€`;

/** "20% · TVA déductible · 2 conditions" */
export function ruleSummary(rule: DeductibilityRule): string {
  const { conditions } = rule;
  const suppliers = suppliersOf(rule).length;
  return [
    rule.deduction_mode === "bracket" ? bracketText(rule) : rateText(rule),
    rule.tva_deductible ? "TVA déductible" : "TVA non déductible",
    ...(conditions?.length > 0 ? [counted(conditions.length, "condition")] : []),
    ...(suppliers > 0 ? [counted(suppliers, "fournisseur mémorisé")] : []),
  ].join(" · ");
}

/** What the categories that it is for are called. */
const expensesOf = ({ conditions }: DeductibilityRule) =>
  (conditions ?? [])
    .flatMap(({ field = "expense_category", value }) =>
      field === "expense_category" ? [value].flat() : [],
    )
    .flatMap((code) => [valueLabels[String(code)], expenseWords[String(code)]])
    .join(" ");

export const findRules = (rules: readonly DeductibilityRule[], text: string) =>
  filterItems(
    rules.map((rule) => ({ rule, expenses: expensesOf(rule) })),
    text.trim(),
    { filterKeys: ["rule.title", "rule.description", "expenses"] },
  ).map(({ rule }) => rule);

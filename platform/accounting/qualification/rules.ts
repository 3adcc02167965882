import type { Reader } from "../core/database";
import { allInWork, inWork, type TiesOf } from "../core/ties";
import { plainName } from "../records/names";
import type { DeductibilityRule, RatePattern, RuleCondition } from "../records/qualification";

export interface Rule extends Omit<DeductibilityRule, "patterns"> {
  /** Recoverable part of the VAT, in percent. */
  readonly vat_share: number;
}

interface Pattern extends RatePattern {
  readonly rule_key: string;
}

export interface RuleBook {
  /** By falling priority: the first one that fits counts. */
  readonly rules: readonly Rule[];
  readonly patterns: readonly Pattern[];
}

export async function loadRules(tx: Reader): Promise<RuleBook> {
  return {
    rules: await tx.all(
      `SELECT key, title, description, source, enabled, priority, deduction_mode, default_rate,
         bracket_floor, bracket_ceiling, tva_deductible, requires_validation, default_memo,
         vat_share, conditions
       FROM qualification_rule ORDER BY priority DESC, key`,
    ),
    patterns: await tx.all(
      `SELECT pattern_id, rule_key, supplier, category, rate FROM qualification_pattern
       ORDER BY supplier, category, pattern_id`,
    ),
  };
}

/** The extracted data, with what is computed from them. */
export type Expense = Readonly<Record<string, unknown>>;

export function fits(rule: Rule, expense: Expense): boolean {
  return rule.enabled && rule.conditions.every((condition) => holds(condition, expense));
}

function holds({ field, op = "eq", value }: RuleCondition, expense: Expense): boolean {
  const found = valueAt(expense, field ?? "expense_category");
  const missing = found === undefined || found === null || found === "";
  if (op === "is_null") return missing;
  if (missing) return false;
  switch (op) {
    case "eq":
      return String(found) === String(value);
    case "any":
      return Array.isArray(value) && value.some((one) => String(one) === String(found));
    case "gt":
      return Number(found) > Number(value);
    case "gte":
      return Number(found) >= Number(value);
    case "lt":
      return Number(found) < Number(value);
    case "lte":
      return Number(found) <= Number(value);
  }
}

function valueAt(record: Expense, path: string): unknown {
  let value: unknown = record;
  for (const key of path.split(".")) {
    if (typeof value !== "object" || value === null) return undefined;
    value = (value as Expense)[key];
  }
  return value;
}

export function patternFor(
  patterns: readonly Pattern[],
  rule: Rule,
  supplier: string | null,
  category: string | null,
): Pattern | undefined {
  if (!supplier || !category) return undefined;
  return patterns.find(
    (pattern) =>
      pattern.rule_key === rule.key &&
      pattern.category === category &&
      plainName(pattern.supplier) === plainName(supplier),
  );
}

const judgedBy = [
  "enabled",
  "priority",
  "conditions",
  "requires_validation",
  "tva_deductible",
  "deduction_mode",
  "default_rate",
  "bracket_floor",
  "bracket_ceiling",
] as const;

export const ruleTies: TiesOf = (changed) => [
  allInWork(changed.telling("qualification_rule", ...judgedBy)),
  // A rate remembered for a supplier answers for its other pieces too.
  [
    changed.in("qualification_pattern").values("supplier"),
    `SELECT id FROM document WHERE ${inWork} AND metadata->'qualification'->>'supplier' = ANY ($)`,
  ],
];

import type { Reader } from "../core/database";
import { plainName } from "../pieces/names";

type Operator = "eq" | "any" | "gt" | "gte" | "lt" | "lte" | "is_null";

interface Condition {
  /** Path in the extracted data; the kind of expense when left out. */
  readonly field?: string;
  readonly op?: Operator;
  readonly value?: unknown;
}

export interface Rule {
  readonly key: string;
  readonly title: string;
  readonly description: string;
  readonly source: "factory" | "user";
  readonly enabled: boolean;
  readonly priority: number;
  readonly deduction_mode: "rate" | "bracket";
  readonly default_rate: number;
  readonly bracket_floor: number | null;
  readonly bracket_ceiling: number | null;
  readonly tva_deductible: boolean;
  readonly requires_validation: boolean;
  readonly default_memo: boolean;
  readonly vat_share: number;
  readonly conditions: readonly Condition[];
}

/** A rate that someone chose for a supplier's expenses of one kind. */
interface Pattern {
  readonly pattern_id: string;
  readonly rule_key: string;
  readonly supplier: string;
  readonly category: string;
  readonly rate: number;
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

function holds({ field, op = "eq", value }: Condition, expense: Expense): boolean {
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

/** Where the answer on a purchase's deductibility came from. */
export type QualificationSource =
  "auto_rule" | "auto_no_rule" | "pattern" | "proposal" | "manual" | "agent";

type DeductionMode = "rate" | "bracket";

/** How much of a purchase is a charge for the tax office, as the piece's metadata keep it. */
export interface Qualification {
  readonly source: QualificationSource;
  /** True while someone has to choose the rate. */
  readonly needs_qualification: boolean;
  readonly supplier: string | null;
  readonly category: string | null;
  /** Keys of the rules that fit, and of the one that was taken. */
  readonly applicable_rules: readonly string[];
  readonly applied_rules: readonly string[];
  readonly rule_key: string | null;
  readonly rule_label: string | null;
  readonly suggested_rule_key: string | null;
  readonly suggested_rule_label: string | null;
  readonly suggested_rate: number | null;
  readonly default_memo: boolean;
  readonly deduction_mode: DeductionMode;
  /** Deductible part in percent; readers take 1 for the whole, so one percent is 0.01. */
  readonly rate: number | null;
  readonly deductible_amount: number | null;
  readonly non_deductible_amount: number | null;
  readonly tva_deductible: boolean;
  /** Recoverable part of the VAT, in percent; 0 when it is not deductible. */
  readonly vat_share: number;
  readonly reason: string | null;
  readonly risk_flags: readonly string[];
  /** Of a bill with expenses of several kinds: how much of each counts. */
  readonly parts?: readonly QualifiedPart[];
  /** Asked and decided for the lines of its category alone. */
  readonly category_only?: boolean;
}

export interface QualifiedPart {
  readonly category: string;
  readonly deduction_mode: DeductionMode;
  /** Both in percent. */
  readonly rate: number;
  readonly vat_share: number;
}

export type RuleOperator = "eq" | "any" | "gt" | "gte" | "lt" | "lte" | "is_null";

export interface RuleCondition {
  /** Path in the extracted data; the kind of expense when left out. */
  readonly field?: string;
  readonly op?: RuleOperator;
  readonly value?: unknown;
}

export interface DeductibilityRule {
  readonly key: string;
  readonly title: string;
  readonly description: string;
  readonly source: "factory" | "user";
  readonly enabled: boolean;
  /** The first one that fits counts, by falling priority. */
  readonly priority: number;
  readonly deduction_mode: DeductionMode;
  readonly default_rate: number;
  readonly bracket_floor: number | null;
  readonly bracket_ceiling: number | null;
  readonly tva_deductible: boolean;
  readonly requires_validation: boolean;
  readonly default_memo: boolean;
  /** All must hold. */
  readonly conditions: readonly RuleCondition[];
  readonly patterns: readonly RatePattern[];
}

/** What a rule of one's own begins with: it goes before those of the law. */
export const usualRule = {
  enabled: true,
  priority: 100,
  deduction_mode: "rate",
  default_rate: 20,
  bracket_floor: null,
  bracket_ceiling: null,
  tva_deductible: true,
  requires_validation: false,
  default_memo: true,
} as const satisfies Partial<DeductibilityRule>;

/** A rate that someone chose for a supplier's expenses of one kind. */
export interface RatePattern {
  readonly pattern_id: string;
  readonly supplier: string;
  readonly rate: number;
  readonly category: string;
}

/** A field that conditions may look at. */
export interface ConditionField {
  readonly field: string;
  readonly label: string;
  readonly type: "list" | "boolean" | "number";
  readonly values: readonly (string | { readonly value: string; readonly label: string })[];
  readonly ops: readonly RuleOperator[];
}

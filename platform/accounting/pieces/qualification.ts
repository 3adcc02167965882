/** Where the answer on a purchase's deductibility came from. */
export type QualificationSource =
  "auto_rule" | "auto_no_rule" | "pattern" | "proposal" | "manual" | "agent";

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
  readonly deduction_mode: "rate" | "bracket";
  /** Deductible part in percent; readers take 1 for the whole, so one percent is 0.01. */
  readonly rate: number | null;
  readonly deductible_amount: number | null;
  readonly non_deductible_amount: number | null;
  readonly tva_deductible: boolean;
  /** Recoverable part of the VAT, in percent; 0 when it is not deductible. */
  readonly vat_share: number;
  readonly reason: string | null;
  readonly risk_flags: readonly string[];
}

/** Part of the VAT that comes back, in percent; the rest is a part of the price. */
export function recoverableVat(
  qualification: Qualification | undefined,
  chargesVat: boolean,
): number {
  if (!chargesVat) return 0;
  if (!qualification) return 100;
  return qualification.tva_deductible ? qualification.vat_share : 0;
}

/*
 * Picks the form codes a company files for one planned period by filtering a list of rules. The
 * VAT regime is settled first, for the exercise that holds the end of the period, and put into a
 * copy of the settings, so that the later tests on the rule and on the period judge by the same
 * regime. A rule counts only if it passes every test, and its code then appears once in the
 * answer.
 */
import type { Day } from "../records/days";
import { holds, type Span } from "../records/exercise";
import {
  overlaps,
  type PlannedPeriod,
  periodHolding,
  type SimplifiedVat,
  sameDays,
  type VatRegime,
  vatRegimeIn,
} from "./calendar";

export interface FiscalSettings extends SimplifiedVat {
  readonly regime_imposition: "IS" | "IR";
  readonly regime_fiscal: "RN" | "RSI" | "MICRO" | null;
  readonly categorie_activite: "BIC" | "BNC" | "BA" | "SCI";
  readonly assujetti_tva: boolean;
  readonly regime_tva: VatRegime;
  /** Of the company; null while nobody told it. */
  readonly legal_form: string | null;
}

/** Who has to file a form; null means anyone. */
export interface ObligationRule {
  readonly form_code: string;
  readonly form_type: string;
  readonly is_active: boolean;
  readonly is_optional: boolean;
  readonly valid_from: Day | null;
  readonly valid_to: Day | null;
  readonly regime_imposition: readonly string[] | null;
  readonly regime_fiscal: readonly string[] | null;
  readonly categorie_activite: readonly string[] | null;
  readonly assujetti_tva: boolean | null;
  /**
   * Compared with the regime_tva that expectedForms has settled for the exercise, not with the raw
   * setting.
   */
  readonly periodicite_tva: string | null;
  /** An empty list stands for companies whose form nobody told. */
  readonly legal_form: readonly string[] | null;
}

/** The forms that a company files for a period. */
export function expectedForms(
  period: PlannedPeriod,
  exercises: readonly Span[],
  settings: FiscalSettings,
  rules: readonly ObligationRule[],
): string[] {
  // The end of the period decides which exercise it belongs to. If none holds it, the regime of
  // the settings applies unchanged.
  const exercise = exercises.find((one) => holds(one, period.end));
  const regime_tva = exercise
    ? vatRegimeIn(exercise, settings.regime_tva, settings)
    : settings.regime_tva;
  const own = { ...settings, regime_tva };
  const codes = rules
    .filter(
      (rule) =>
        rule.is_active &&
        !rule.is_optional &&
        isInForce(rule, period) &&
        concerns(rule, own) &&
        suits(rule, period, exercises, own),
    )
    .map((rule) => rule.form_code);
  // Several rules may carry the same form_code, for instance one for each legal form. The code is
  // kept once, at the place of the first rule that matched.
  return [...new Set(codes)];
}

/**
 * A missing bound takes the period's own date, so a rule without dates is compared with the period
 * itself.
 */
function isInForce(rule: ObligationRule, period: Span): boolean {
  return overlaps(period, {
    start: rule.valid_from ?? period.start,
    end: rule.valid_to ?? period.end,
  });
}

function concerns(rule: ObligationRule, settings: FiscalSettings): boolean {
  // A null list lets everyone through. A null value of the company passes only a null list, so a
  // company without regime_fiscal gets no rule that names regimes. An empty list admits nobody
  // here, which is why legal_form needs its second test.
  const admits = (values: readonly string[] | null, value: string | null) =>
    values === null || (value !== null && values.includes(value));
  return (
    admits(rule.regime_imposition, settings.regime_imposition) &&
    admits(rule.regime_fiscal, settings.regime_fiscal) &&
    admits(rule.categorie_activite, settings.categorie_activite) &&
    (admits(rule.legal_form, settings.legal_form) ||
      (rule.legal_form?.length === 0 && settings.legal_form === null)) &&
    (rule.assujetti_tva === null || rule.assujetti_tva === settings.assujetti_tva) &&
    (rule.periodicite_tva === null || rule.periodicite_tva === settings.regime_tva)
  );
}

/** Each form belongs to one kind of period, and a VAT return to the periods of the regime. */
function suits(
  rule: ObligationRule,
  period: PlannedPeriod,
  exercises: readonly Span[],
  settings: FiscalSettings,
): boolean {
  switch (period.type) {
    case "TVA":
      return rule.form_type === "TVA" && followsRegime(period, exercises, settings);
    case "IS_ACOMPTE":
      return rule.form_code === "2571";
    case "IS_SOLDE":
      return rule.form_code === "2572";
    case "EXERCICE":
      // Takes what the other kinds of period leave. The codes 2571 and 2572 are named because
      // their form_type alone need not keep them out.
      return rule.form_type !== "TVA" && rule.form_code !== "2571" && rule.form_code !== "2572";
  }
}

function followsRegime(
  period: Span,
  exercises: readonly Span[],
  { regime_tva }: FiscalSettings,
): boolean {
  // Works out the regular VAT period around the same end date and asks for identical dates. A
  // single February kept after a change to quarters differs from January to March, so it gets no
  // VAT return.
  return exercises.some((exercise) => {
    const rules = {
      vatRegime: regime_tva,
      corporateTax: false,
      closingMonth: 12,
      closingDay: 31,
      creationDate: undefined,
    };
    const regular = periodHolding("TVA", period.end, rules, exercise);
    return regular !== undefined && sameDays(regular, period);
  });
}

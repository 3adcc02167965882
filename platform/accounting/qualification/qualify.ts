import { type Cents, noCents, share, subtract, toCents, toEuros } from "../records/money";
import type { Qualification, QualificationSource } from "../records/qualification";
import { type Expense, fits, patternFor, type Rule, type RuleBook } from "./rules";

/** A purchase as the rules of deductibility see it. */
export interface Purchase {
  readonly expense: Expense;
  /** With VAT. */
  readonly amount: Cents;
  readonly supplier: string | null;
  readonly category: string | null;
  /** Whether any VAT could come back, by whatever rule. */
  readonly hasVatToDeduct: boolean;
  /** By the words of its paper, or since the company carries people in its cars. */
  readonly isVan: boolean;
}

/** Of a vehicle, bought, leased or repaired, and of a trip the kind decides on the VAT alone. */
export const kindsByVat: Readonly<Record<string, "car" | "van" | "trip">> = {
  vehicule_tourisme: "car",
  vehicule_utilitaire: "van",
  credit_bail_tourisme: "car",
  credit_bail_utilitaire: "van",
  entretien_tourisme: "car",
  entretien_utilitaire: "van",
  deplacement_personnes: "trip",
  deplacement_route: "trip",
};

/**
 * The first rule that fits decides. When its rate depends on the company's own use, a rate
 * remembered under any rule that fits answers, or someone is asked.
 */
export function qualify(purchase: Purchase, { rules, patterns }: RuleBook): Qualification {
  const { expense, supplier, category, hasVatToDeduct, isVan } = purchase;
  const applicable = rules.filter((rule) => fits(rule, expense));
  const remembered = (rule: Rule) => patternFor(patterns, rule, supplier, category);
  const [first] = applicable;
  const isMeant = ({ key }: Rule) => isVan && kindsByVat[key] === "van";
  const rule =
    (first?.requires_validation && (applicable.find(remembered) ?? applicable.find(isMeant))) ||
    first;
  const frame = {
    supplier,
    category,
    applicable_rules: applicable.map(({ key }) => key),
    risk_flags: [],
  };
  if (!rule) {
    return {
      ...frame,
      source: "proposal",
      needs_qualification: true,
      applied_rules: [],
      rule_key: null,
      rule_label: null,
      suggested_rule_key: null,
      suggested_rule_label: null,
      suggested_rate: null,
      default_memo: true,
      deduction_mode: "rate",
      rate: null,
      deductible_amount: null,
      non_deductible_amount: null,
      tva_deductible: true,
      vat_share: 100,
      reason: null,
    };
  }
  const pattern = remembered(rule);
  const isKindOpen = applicable.filter(({ key }) => kindsByVat[key]).length > 1;
  const isAsked =
    rule.requires_validation && (!kindsByVat[rule.key] || (isKindOpen && hasVatToDeduct));
  const source = pattern
    ? "pattern"
    : isAsked
      ? "proposal"
      : rule.conditions.length > 0
        ? "auto_rule"
        : "auto_no_rule";
  return {
    ...frame,
    ...applyRule(rule, purchase.amount, pattern?.rate ?? rule.default_rate, source),
  };
}

/** What follows from a rule and a rate, whoever chose them. */
export function applyRule(
  rule: Rule,
  amount: Cents,
  rate: number,
  source: QualificationSource,
): Omit<Qualification, "supplier" | "category" | "applicable_rules" | "risk_flags"> {
  const bracket = rule.deduction_mode === "bracket";
  const proposed = source === "proposal";
  const deductible = bracket ? withinBracket(amount, rule) : share(amount, rate);
  return {
    source,
    needs_qualification: proposed,
    applied_rules: proposed ? [] : [rule.key],
    rule_key: proposed ? null : rule.key,
    rule_label: proposed ? null : rule.title,
    suggested_rule_key: rule.key,
    suggested_rule_label: rule.title,
    suggested_rate: bracket ? null : sentRate(rate),
    default_memo: rule.default_memo,
    deduction_mode: rule.deduction_mode,
    rate: bracket || proposed ? null : sentRate(rate),
    deductible_amount: proposed ? null : toEuros(deductible),
    non_deductible_amount: proposed ? null : toEuros(subtract(amount, deductible)),
    tva_deductible: rule.tva_deductible,
    vat_share: rule.tva_deductible ? rule.vat_share : 0,
    // "La dépense est déductible en entier" isn't so at a rate that somebody typed.
    reason:
      (!bracket && rate < 100 !== rule.default_rate < 100) || !rule.description
        ? null
        : rule.description,
  };
}

/** Below the floor lies what everyone eats at home, above the ceiling what is too much. */
function withinBracket(amount: Cents, { bracket_floor, bracket_ceiling }: Rule): Cents {
  const floor = toCents(bracket_floor ?? 0);
  const most = bracket_ceiling === null ? amount : Math.min(amount, toCents(bracket_ceiling));
  return most > floor ? subtract(most as Cents, floor) : noCents;
}

/** Readers take values up to 1 for fractions, so that one percent and less must come as such. */
function sentRate(rate: number): number {
  return rate <= 1 ? rate / 100 : rate;
}

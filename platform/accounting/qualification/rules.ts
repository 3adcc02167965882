/*
 * Loads the deductibility rules with all that judging by them needs, and hands back a function
 * that makes the rule book of a given day. The stored rows are read once; the figures of the law
 * are put in anew for each day asked. A caller walks the rules in their order, tests each with
 * fits, and finds a remembered rate for it with patternFor. ruleTies works the other way round:
 * from changed rows it tells which documents in work have to be judged again.
 */
import type { Reader } from "../core/database";
import { loadLaw } from "../core/law";
import { allInWork, type Changed, inWork, type TiesOf } from "../core/ties";
import { type Day, todayIso } from "../records/days";
import type { Figure } from "../records/law";
import { plainName } from "../records/names";
import type { DeductibilityRule, RatePattern, RuleCondition } from "../records/qualification";
import { loadTenants, type Tenant, tenantTies } from "./tenants";

/**
 * Patterns are left out because they have their own table and travel beside the rules in the
 * RuleBook.
 */
type StoredRule = Omit<DeductibilityRule, "patterns">;

export interface Rule extends StoredRule {
  /** Recoverable part of the VAT, in percent. */
  readonly vat_share: number;
}

interface Pattern extends RatePattern {
  readonly rule_key: string;
}

export interface RuleBook {
  /** By falling priority: the first one that fits counts. */
  readonly rules: readonly Rule[];
  /**
   * Those of all rules together; patternFor picks by rule_key.
   */
  readonly patterns: readonly Pattern[];
  /** What all vehicles of the company are, where it has some and told so of each. */
  readonly ownVehicles: VehicleType | null;
  readonly tenants: readonly Tenant[];
}

/** Made for carrying persons, or for goods. */
export type VehicleType = "vp" | "vu";

/** The rules by which a piece of a day is judged; without one those of today. */
export type RulesOn = (day?: Day) => RuleBook;

/**
 * The queries run here, once. The function returned only computes, so it can be called for many
 * days, but it doesn't see rows changed after the load.
 */
export async function loadRules(tx: Reader): Promise<RulesOn> {
  const law = await loadLaw(tx);
  // One row per vehicle, owned or leased, and bool_and wants them all alike. A vehicle whose paper
  // was judged by "auto_rule", or that has no paper, yields '', which matches neither ending: with
  // one "_tourisme" and one '' the type is null. No vehicles at all give null too. The doubled
  // backslash reaches SQL as a single one, which makes the underscore literal.
  const own = await tx.first<{ type: VehicleType | null }>(
    `SELECT CASE WHEN bool_and(rule LIKE '%\\_tourisme') THEN 'vp'
       WHEN bool_and(rule LIKE '%\\_utilitaire') THEN 'vu' END AS type
     FROM (
       -- Nobody asks about one without VAT.
       SELECT CASE WHEN bought.metadata #>> '{qualification,source}' <> 'auto_rule'
         THEN coalesce(bought.metadata #>> '{qualification,rule_key}', '') ELSE '' END AS rule
       FROM fixed_asset LEFT JOIN document bought ON bought.id = source_doc_id
       WHERE account_code LIKE '2182%' AND status <> 'DISPOSED'
       UNION ALL SELECT rule_key FROM qualification_pattern WHERE category = 'credit_bail_vehicule'
     ) AS vehicle`,
  );
  const stored = {
    ownVehicles: own?.type ?? null,
    tenants: await loadTenants(tx),
    rules: await tx.all<StoredRule>(
      `SELECT key, title, description, source, enabled, priority, deduction_mode, default_rate,
         bracket_floor, bracket_ceiling, tva_deductible, requires_validation, default_memo,
         conditions
       FROM qualification_rule ORDER BY priority DESC, key`,
    ),
    patterns: await tx.all<Pattern>(
      `SELECT pattern_id, rule_key, supplier, category, rate FROM qualification_pattern
       ORDER BY supplier, category, pattern_id`,
    ),
  };
  // The default is evaluated at each call, so a function kept past midnight still answers for the
  // current day.
  return (day = todayIso()) => ({
    ...stored,
    rules: stored.rules.map((rule) => lawful(rule, (figure) => law(figure, day))),
  });
}

/** Rules that ship name the figures of the law, "{gift_with_vat}", but for those that the company chose itself. */
function lawful(rule: StoredRule, law: (figure: Figure) => number): Rule {
  // Returned as stored: braces in a user's title stay plain text, and an empty bracket stays
  // empty.
  if (rule.source === "user") return { ...rule, vat_share: 100 };
  // Written with a decimal comma, so a figure of 73.5 reads "73,5".
  const told = (text: string) =>
    text.replace(/\{(\w+)\}/g, (_, figure: Figure) => String(law(figure)).replace(".", ","));
  const isMeal = rule.key === "repas_seul";
  // Null in a bracket means that the law decides, while a stored 0 is a choice and is kept by the
  // ?? below. A condition gets the bare number instead of the text from told, since "73,5" would
  // become NaN in holds.
  return {
    ...rule,
    title: told(rule.title),
    description: told(rule.description),
    vat_share: rule.key === "carburant_tourisme" ? law("car_fuel_vat") : 100,
    bracket_floor: rule.bracket_floor ?? (isMeal ? law("meal_at_home") : null),
    bracket_ceiling: rule.bracket_ceiling ?? (isMeal ? law("meal_limit") : null),
    conditions: rule.conditions.map((condition) =>
      condition.value === "{gift_with_vat}"
        ? { ...condition, value: law("gift_with_vat") }
        : condition,
    ),
  };
}

/** The extracted data, with what is computed from them. */
export type Expense = Readonly<Record<string, unknown>>;

/**
 * All conditions must hold. A rule without conditions therefore fits any expense while it is
 * enabled.
 */
export function fits(rule: Rule, expense: Expense): boolean {
  return rule.enabled && rule.conditions.every((condition) => holds(condition, expense));
}

function holds({ field, op = "eq", value }: RuleCondition, expense: Expense): boolean {
  const found = valueAt(expense, field ?? "expense_category");
  // Zero and false count as found; only undefined, null and the empty string are missing.
  const missing = found === undefined || found === null || found === "";
  if (op === "is_null") return missing;
  // Without this, a missing amount would pass "lt 50", because Number(null) and Number("") are 0.
  if (missing) return false;
  switch (op) {
    case "eq":
      // Compared as text: 20 equals "20", but not "20.00".
      return String(found) === String(value);
    case "any":
      return Array.isArray(value) && value.some((one) => String(one) === String(found));
    case "gt":
      // Text that isn't a number becomes NaN, which fails this comparison and the three below.
      return Number(found) > Number(value);
    case "gte":
      return Number(found) >= Number(value);
    case "lt":
      return Number(found) < Number(value);
    case "lte":
      return Number(found) <= Number(value);
  }
}

/**
 * Follows a dotted path such as "montants.ttc" one key at a time, and gives undefined as soon as a
 * step isn't an object.
 */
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
  // Supplier names are compared by plainName on both sides, the rule and category exactly.
  return patterns.find(
    (pattern) =>
      pattern.rule_key === rule.key &&
      pattern.category === category &&
      plainName(pattern.supplier) === plainName(supplier),
  );
}

/**
 * Columns whose change can alter a judgement. Title, description and default_memo are not among
 * them.
 */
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

/** Repairs go by what the company's vehicles are. */
function tellVehicles(changed: Changed): boolean {
  // These three sources match what the vehicle query in loadRules reads: assets under 2182,
  // leasing patterns, and the papers by which vehicles were bought. A source added there has to be
  // added here, or repairs keep a judgement made for other vehicles.
  const patterns = changed.in("qualification_pattern").values("category");
  const pieces = changed.telling("document", "metadata").values("metadata");
  return (
    changed
      .in("fixed_asset")
      .values("account_code")
      .some((code) => /^2182/.test(String(code))) ||
    patterns.includes("credit_bail_vehicule") ||
    pieces.some((one) => Object(one).qualification?.category === "immo_corporelle_vehicule")
  );
}

/**
 * Each pair holds values and the query that finds the documents for them. An empty list matches no
 * document, which is how a change that doesn't touch vehicles leaves the repairs alone.
 */
export const ruleTies: TiesOf = (changed) => [
  ...tenantTies(changed),
  [
    tellVehicles(changed) ? ["entretien_reparation"] : [],
    `SELECT id FROM document WHERE ${inWork} AND metadata #>> '{qualification,category}' = ANY ($)`,
  ],
  allInWork(changed.telling("qualification_rule", ...judgedBy)),
  // A rate remembered for a supplier answers for its other pieces too.
  [
    changed.in("qualification_pattern").values("supplier"),
    `SELECT id FROM document WHERE ${inWork} AND metadata->'qualification'->>'supplier' = ANY ($)`,
  ],
];

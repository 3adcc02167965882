/*
 * Checks the pure functions behind the rules pages: sorting, searching and summing up rules,
 * making keys from titles, and creating, converting and wording conditions. Small builders fill in
 * what a case doesn't care about, and three field definitions, a list, a number and a boolean,
 * serve all the condition tests.
 */
import { expect, test } from "vitest";
import type {
  ConditionField,
  DeductibilityRule,
  RatePattern,
  RuleCondition,
} from "../../../../platform/accounting/records/qualification";
import { conditionText, defaultCondition, generateKey, withOperator } from "./conditions";
import { byPriority, findRules, ruleSummary } from "./rule-list";

/**
 * The cast lets a case leave out required fields. Whatever it passes wins over the defaults.
 */
const rule = (fields: Partial<DeductibilityRule>) =>
  ({ tva_deductible: true, conditions: [], patterns: [], ...fields }) as DeductibilityRule;
const supplier = (category: string) => ({ category }) as RatePattern;

test("rules stand in the order in which they are tried; a search of blanks shows them all", () => {
  const rules = byPriority([
    rule({ key: "hotel", title: "Hébergement", priority: 10 }),
    rule({ key: "rest", title: "Autres dépenses", priority: 0 }),
    rule({ key: "meal", title: "Repas d’affaires", priority: 50 }),
    rule({ key: "fuel", title: "Carburant", priority: 10 }),
  ]);
  // The two rules with priority 10 keep the order in which they were given, since toSorted is
  // stable. The blanks are trimmed to an empty search, which drops nothing.
  expect(findRules(rules, "  ").map(({ key }) => key)).toEqual(["meal", "hotel", "fuel", "rest"]);
  // Typed without the accent, the word still finds "Hébergement".
  expect(findRules(rules, "hebergement").map(({ key }) => key)).toEqual(["hotel"]);
});

test.each([
  ["essence", "fuel"],
  ["resto", "meal"],
  ["restaurant", "meal"],
  ["internet", "phone"],
])("%s first finds the rule for such expenses", (typed, key) => {
  // The value may be a single code or a list of codes; the rules below use both forms.
  const of = (value: unknown) => [{ field: "expense_category", op: "any", value }] as const;
  const rules = [
    rule({
      key: "fine",
      title: "Amendes et pénalités",
      description: "Jamais déductibles du résultat",
    }),
    rule({ key: "phone", title: "Téléphone et internet à usage mixte", conditions: of("telecom") }),
    rule({ key: "fuel", title: "Véhicule de tourisme", conditions: of(["carburant_vehicule"]) }),
    rule({ key: "meal", title: "Repas du dirigeant", conditions: of("restaurant_affaires") }),
  ];
  // Only the first hit counts, so weaker matches may follow. "essence" stands in no title or
  // description and is found through the words that belong to the category code.
  expect(findRules(rules, typed)[0]?.key).toBe(key);
});

// The first case has two patterns but counts one supplier, because "_paid_by_owner" is left out.
// Parts with a count of zero are omitted, a missing rate reads as 100%, and cents appear only for
// amounts that have them.
test.each([
  [
    {
      default_rate: 20,
      conditions: [{}, {}],
      patterns: [supplier("repas"), supplier("_paid_by_owner")],
    },
    "20% · TVA déductible · 2 conditions · 1 fournisseur mémorisé",
  ],
  [{ tva_deductible: false }, "100% · TVA non déductible"],
  [
    { deduction_mode: "bracket", bracket_floor: null, bracket_ceiling: 1500, conditions: [{}] },
    "?–1500\u00a0€ · TVA déductible · 1 condition",
  ],
  [
    { deduction_mode: "bracket", bracket_floor: 5.45, bracket_ceiling: 21.1 },
    "5,45–21,10\u00a0€ · TVA déductible",
  ],
] as const)("a rule %j reads %j", (fields, summary) => {
  expect(ruleSummary(rule(fields))).toBe(summary);
});

// Accents, capitals and signs don't survive in a key, and a title with nothing usable gets a fixed
// one.
test.each([
  ["Frais de réception", "frais_de_reception"],
  ["Été 2025 & Noël !", "ete_2025_noel"],
  ["!!!", "custom_rule"],
])("the rule %s is kept as %s", (title, key) => {
  expect(generateKey(title)).toBe(key);
});

/**
 * The values mix a pair of value and label with a bare string, which serves as its own label.
 */
const category: ConditionField = {
  field: "expense_category",
  label: "Catégorie",
  type: "list",
  values: [{ value: "repas", label: "Repas" }, "hotel"],
  ops: ["eq", "any", "is_null"],
};
const amount: ConditionField = {
  field: "montants.ttc",
  label: "Montant TTC",
  type: "number",
  values: [],
  ops: ["gt", "lt", "is_null"],
};
/**
 * Takes over the label and the empty values of the amount field; only name, type and operators
 * differ.
 */
const company: ConditionField = { ...amount, field: "company", type: "boolean", ops: ["eq"] };

// A value is carried over where it fits: "hotel" becomes a list of one, and a list gives its first
// entry. After is_null there is nothing to carry, so the field's first value, 0 or true steps in.
// The case with false shows that a falsy value is kept, not replaced.
test.each([
  [category, { op: "eq", value: "hotel" }, "any", ["hotel"]],
  [category, { op: "any", value: ["hotel", "repas"] }, "eq", "hotel"],
  [category, { op: "is_null" }, "any", ["repas"]],
  [category, { op: "is_null" }, "eq", "repas"],
  [amount, { op: "gt", value: 150 }, "lt", 150],
  [amount, { op: "is_null" }, "gt", 0],
  [company, { op: "eq", value: false }, "eq", false],
  [company, { op: "is_null" }, "eq", true],
  [amount, { op: "gt", value: 150 }, "is_null", undefined],
] as const)("%o %j turned to %s holds %j", (field, condition, op, value) => {
  const before: RuleCondition = { field: field.field, ...condition };
  const after = withOperator(before, op, field);
  expect(after).toEqual({ field: field.field, op, ...(value !== undefined && { value }) });
  // toEqual treats a key holding undefined like an absent one, so the absence of `value` needs its
  // own check.
  expect("value" in after).toBe(value !== undefined);
});

test("a new condition begins with the first thing that its field can hold", () => {
  expect([category, amount, company].map((field) => defaultCondition(field).value)).toEqual([
    "repas",
    0,
    true,
  ]);
});

test("conditions read in the words of their field", () => {
  // These conditions name no field; the wording depends on the definition passed along.
  const read = (condition: RuleCondition) => conditionText(condition, category);
  expect(read({ op: "any", value: ["repas", "hotel"] })).toBe("Repas, hotel");
  expect(read({ op: "is_null" })).toBe("Non renseigné");
  expect(conditionText({ value: false }, company)).toBe("Non");
});

/*
 * Checks which rule `qualify` settles on and how it splits an amount, against a small rule book
 * held in memory. `result` turns a category, an amount and a supplier into a purchase and runs it
 * through those rules and remembered rates. The last test passes such a result on to
 * `deductibilityQuestions`, to see that the proposed rate reaches the question unchanged.
 */
import { expect, test } from "vitest";
import { toCents } from "../records/money";
import { qualify } from "./qualify";
import { deductibilityQuestions } from "./questions";
import type { Rule } from "./rules";

/**
 * An enabled rule that deducts everything, VAT included; `more` is spread last so that each case
 * states only what sets it apart.
 */
const rule = (key: string, more: Partial<Rule>): Rule => ({
  key,
  title: key,
  description: "",
  source: "factory",
  enabled: true,
  priority: 0,
  deduction_mode: "rate",
  default_rate: 100,
  bracket_floor: null,
  bracket_ceiling: null,
  tva_deductible: true,
  requires_validation: false,
  default_memo: false,
  vat_share: 100,
  conditions: [],
  ...more,
});

/**
 * "standard" has no conditions and so fits any expense; it stands last, behind the rules that ask
 * for something.
 */
const rules = [
  rule("repas_seul", {
    deduction_mode: "bracket",
    bracket_floor: 5.45,
    bracket_ceiling: 21.1,
    conditions: [
      { value: "restaurant_affaires" },
      { field: "meal_details.meal_context", value: "seul" },
    ],
  }),
  rule("cadeaux", {
    tva_deductible: false,
    conditions: [{ value: "dons" }, { field: "montants.ttc", op: "gt", value: "73" }],
  }),
  rule("bureau", { default_rate: 20, requires_validation: true, conditions: [{ value: "loyer" }] }),
  rule("presse", { default_rate: 1, requires_validation: true, conditions: [{ value: "presse" }] }),
  rule("amende", { default_rate: 0, enabled: false, conditions: [{ value: "amende" }] }),
  rule("standard", {}),
];
/**
 * The second and third rates hang on "standard" although their category has a rule of its own,
 * which tests how the two compete.
 */
const patterns = [
  {
    pattern_id: "qp_1",
    rule_key: "bureau",
    supplier: "Bailleur SARL",
    category: "loyer",
    rate: 30,
  },
  {
    pattern_id: "qp_2",
    rule_key: "standard",
    supplier: "Garage Box",
    category: "loyer",
    rate: 60,
  },
  {
    pattern_id: "qp_3",
    rule_key: "standard",
    supplier: "Fleurs du Port",
    category: "dons",
    rate: 100,
  },
];

/**
 * The amount goes in twice: in euros within the expense, where conditions such as `montants.ttc`
 * look, and in cents as the sum to split.
 */
function result(category: string, ttc: number, more: object = {}, supplier = "Chez Léa") {
  const expense = { expense_category: category, montants: { ttc }, ...more };
  const purchase = { expense, amount: toCents(ttc), supplier, category };
  return qualify(
    { ...purchase, hasVatToDeduct: true, isVan: false },
    { rules, patterns, ownVehicles: null, tenants: [] },
  );
}

const alone = { meal_details: { meal_context: "seul" } };

// For the meal of 30, what lies between floor and ceiling is deductible: 21.10 - 5.45 = 15.65,
// leaving 14.35. At 5 the floor isn't reached, so nothing is. "BAILLEUR" must find the rate stored
// for "Bailleur SARL", and a remembered rate settles rent that would otherwise need validation.
test.each([
  ["a meal alone, up to the ceiling", result("restaurant_affaires", 30, alone), 15.65, 14.35],
  ["a meal alone below the floor", result("restaurant_affaires", 5, alone), 0, 5],
  ["a meal with a client", result("restaurant_affaires", 30), 30, 0],
  ["a disabled rule is passed over", result("amende", 90), 90, 0],
  ["a remembered rate", result("loyer", 100, {}, "BAILLEUR"), 30, 70],
  ["a rate remembered under a later rule", result("loyer", 100, {}, "Garage Box"), 60, 40],
])("%s", (_, qualification, deductible, rest) => {
  expect(qualification).toMatchObject({
    needs_qualification: false,
    deductible_amount: deductible,
    non_deductible_amount: rest,
  });
});

test("gifts lose their VAT above the limit only", () => {
  expect(result("dons", 73)).toMatchObject({ rule_key: "standard", vat_share: 100 });
  // The second supplier has a remembered rate of 100 under "standard"; it must not carry the gift
  // past the rule that refuses its VAT.
  for (const supplier of ["Chez Léa", "Fleurs du Port"]) {
    const above = result("dons", 73.01, {}, supplier);
    expect(above).toMatchObject({ rule_key: "cadeaux", vat_share: 0 });
  }
});

// No rate is remembered for the default supplier, so the 20 appears only as a suggestion, and both
// rule and rate stay null.
test("a rate that depends on the company is proposed, not taken", () => {
  expect(result("loyer", 100)).toMatchObject({
    source: "proposal",
    needs_qualification: true,
    rule_key: null,
    rate: null,
    suggested_rule_key: "bureau",
    suggested_rate: 20,
  });
});

// The rate of 1 is the telling case: it must stay 1 percent and not be read as a fraction, which
// would make it 100.
test.each([
  ["loyer", 20],
  ["presse", 1],
])("the question on %s proposes its rate as an answer tells it, in percent", (category, rate) => {
  const [question] = deductibilityQuestions(result(category, 100));
  expect(question?.details).toMatchObject({ suggested_rate: rate });
  expect(question?.resolution_schema?.prefill).toMatchObject({ rate });
});

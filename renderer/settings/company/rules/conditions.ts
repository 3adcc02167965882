/*
 * Holds the rules for reading, building and wording the conditions of a rule, without any state.
 * Conditions may lack a field or operator and may hold one value or several, so readers go through
 * `conditionField` and `conditionListValues` to get one form. The builders return new conditions
 * whose value suits the field's type and the operator.
 */
import type {
  ConditionField,
  RuleCondition,
  RuleOperator,
} from "../../../../platform/accounting/records/qualification";
import { plainText } from "../../../kit/plain-text";

export const OP_LABELS: Readonly<Record<RuleOperator, string>> = {
  eq: "=",
  any: "any",
  gt: ">",
  gte: ">=",
  lt: "<",
  lte: "<=",
  is_null: "non renseigné",
};

/** The key of a user's rule, from its title: "Frais de réception" gives "frais_de_reception". */
export function generateKey(title: string): string {
  const words = plainText(title).match(/[a-z0-9]+/g);
  // A title without a letter or digit to match gives null, hence the fixed key.
  return words?.join("_") ?? "custom_rule";
}

/**
 * A condition that names no field is about the expense category.
 */
export const conditionField = ({ field }: RuleCondition): string => field ?? "expense_category";

/** A field that is no longer on offer can still be compared. */
export const fieldNamed = (fields: readonly ConditionField[], name: string): ConditionField =>
  fields.find(({ field }) => field === name) ?? {
    field: name,
    label: name,
    type: "list",
    values: [],
    ops: ["eq"],
  };

/**
 * Plain strings serve as their own label, so callers can rely on pairs of value and label.
 */
export const valueOptions = ({ values }: ConditionField) =>
  values.map((value) => (typeof value === "string" ? { value, label: value } : value));

const firstValue = (field: ConditionField) => valueOptions(field)[0]?.value;

export function conditionListValues({ value }: RuleCondition): string[] {
  // Only a missing value gives an empty list: false and 0 are values, and become "false" and "0".
  if (value === undefined || value === null) return [];
  return (Array.isArray(value) ? value : [value]).map(String);
}

/**
 * With "eq" only the first value is kept, so ["a", "b"] becomes "a". Another operator gives "any"
 * with the whole list.
 */
export const buildListCondition = (
  field: string,
  values: readonly string[],
  op: RuleOperator = "eq",
): RuleCondition =>
  op === "eq" ? { field, op, value: values[0] } : { field, op: "any", value: values };

/** What a condition on a field begins with. */
export function defaultCondition(definition: ConditionField): RuleCondition {
  const { field, type, ops } = definition;
  // Without values on offer, the value is left undefined.
  if (type === "list") return { field, op: "eq", value: firstValue(definition) };
  return { field, op: ops[0] ?? "eq", value: type === "boolean" ? true : 0 };
}

/** The condition with another operator, and with its value where that still means something. */
export function withOperator(
  { value, ...condition }: RuleCondition,
  op: RuleOperator,
  definition: ConditionField,
): RuleCondition {
  const { field, type } = definition;
  // Drops the value, so going back to another operator begins with a default.
  if (op === "is_null") return { field, op };
  if (type === "list") {
    // From "any" with ["a", "b"] to "eq" leaves "a", and back to "any" gives ["a"]. Without a
    // value, the first one on offer is taken.
    const values = conditionListValues({ value });
    return buildListCondition(
      field,
      values.length > 0 ? values : [firstValue(definition) ?? ""],
      op,
    );
  }
  // Anything but false counts as yes, as the row's own choice shows it.
  if (type === "boolean") return { ...condition, field, op, value: value !== false };
  // A zero is kept; only a missing value is replaced.
  return { ...condition, field, op, value: value ?? 0 };
}

/**
 * Matched by how the field begins, and the first match wins: a longer beginning must stand before
 * a shorter one that it starts with.
 */
const hints: readonly (readonly [fieldBegins: string, hint: string])[] = [
  ["expense_category", "Catégorie annotée sur le document"],
  ["addressed_to_manager", "Document adressé au dirigeant"],
  ["montants.ttc", "Montant TTC du document"],
  ["montants.montant_non_taxable", "Part non taxable du document"],
  ["fuel_details", "Annoté sur la dépense carburant"],
  ["repaired_vehicle", "Annoté sur la réparation, ou lu dans son texte"],
  ["transport_details", "Annoté sur la dépense transport"],
  ["travel_kind", "Lu dans le texte du document"],
  ["rent_details", "Annoté sur la dépense loyer"],
  ["meal_details", "Annoté sur la dépense repas"],
];

/** Where a condition's field comes from. */
export const conditionHint = (field: string) =>
  hints.find(([begins]) => field.startsWith(begins))?.[1] ?? "Champ d'annotation du document";

/** A condition's value in words, as the fields on offer name it. */
export function conditionText({ op, value }: RuleCondition, definition: ConditionField): string {
  if (op === "is_null") return "Non renseigné";
  // Must come before the options, where true would be worded as "true".
  if (typeof value === "boolean") return value ? "Oui" : "Non";
  const options = valueOptions(definition);
  // A value without an option is shown as it is, which also covers numbers: 100 gives "100".
  return conditionListValues({ value })
    .map((one) => options.find((option) => option.value === one)?.label ?? one)
    .join(", ");
}

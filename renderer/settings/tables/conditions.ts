/*
 * Translates between a rule's conditions and what a screen shows or edits: labels for operators
 * and values, a key made from a title, and lists of values taken out of a condition or put into
 * one. The functions keep no state, and their fallbacks let a condition with a missing field or
 * value still be handled.
 */
import type {
  ConditionField,
  RuleCondition,
  RuleOperator,
} from "../../../platform/accounting/records/qualification";
import { plainText } from "../../kit/plain-text";

export const OP_LABELS: Readonly<Record<RuleOperator, string>> = {
  eq: "=",
  any: "any",
  gt: ">",
  gte: ">=",
  lt: "<",
  lte: "<=",
  is_null: "non renseigné",
};

/** A condition's value in words. */
export function formatValue(value: unknown): string {
  // Booleans come first, as `String` would give "true". Only null and undefined become empty text;
  // 0 stays "0".
  if (value === true) return "Oui";
  if (value === false) return "Non";
  return Array.isArray(value) ? value.join(", ") : String(value ?? "");
}

/** The key of a user's rule, from its title: "Frais de réception" gives "frais_de_reception". */
export function generateKey(title: string): string {
  // `match` gives null when no letter or digit is left, as for "!!!", and then the fixed key is
  // used.
  const words = plainText(title).match(/[a-z0-9]+/g);
  return words?.join("_") ?? "custom_rule";
}

/** A field that the schema no longer has can still be compared. */
export const getFieldDefFrom = (
  schema: ReadonlyMap<string, ConditionField>,
  field: string,
): ConditionField =>
  schema.get(field) ?? { field, label: field, type: "list", values: [], ops: ["eq"] };

export const rawValue = (value: ConditionField["values"][number]): string =>
  typeof value === "string" ? value : value.value;

/**
 * A condition that names no field is about the expense category.
 */
export const conditionField = ({ field }: RuleCondition): string => field ?? "expense_category";

export function conditionListValues({ value }: RuleCondition): string[] {
  // Not a test for falsy values, so 0 and false are kept, as "0" and "false".
  if (value === undefined || value === null) return [];
  return (Array.isArray(value) ? value : [value]).map(String);
}

/**
 * `eq` holds a single value: from "a" and "b" it keeps "a", and an empty list gives undefined.
 */
export const buildListCondition = (
  field: string,
  values: readonly string[],
  op: RuleOperator = "eq",
): RuleCondition =>
  op === "eq" ? { field, op, value: values[0] } : { field, op: "any", value: values };

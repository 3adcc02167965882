import type {
  ConditionField,
  RuleCondition,
  RuleOperator,
} from "../../../../platform/accounting/records/qualification";
import {
  buildListCondition,
  conditionListValues,
  formatValue,
  rawValue,
} from "../../tables/conditions";

const firstValue = ({ values: [first] }: ConditionField) =>
  first === undefined ? undefined : rawValue(first);

/** What a condition on a field begins with. */
export function defaultCondition(definition: ConditionField): RuleCondition {
  const { field, type, ops } = definition;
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
  if (op === "is_null") return { field, op };
  if (type === "list") {
    const values = conditionListValues({ value });
    return buildListCondition(
      field,
      values.length > 0 ? values : [firstValue(definition) ?? ""],
      op,
    );
  }
  if (type === "boolean") return { ...condition, field, op, value: value !== false };
  return { ...condition, field, op, value: value ?? 0 };
}

export const valueOptions = ({ values }: ConditionField) =>
  values.map((value) => ({
    value: rawValue(value),
    label: typeof value === "string" ? value : value.label,
  }));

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
  const options = valueOptions(definition);
  const inWords = (one: unknown) =>
    options.find((option) => option.value === one)?.label ?? formatValue(one);
  return Array.isArray(value) ? value.map(inWords).join(", ") : inWords(value);
}

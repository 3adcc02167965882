import type { EntityFieldConfig, SelectOption } from "../../forms/entities/entity-config";
import {
  formatEntityFieldValue,
  hasEntityFieldValue,
  readFigure,
  unreadable,
} from "../../forms/entities/form-values";
import { draftPathKey, type FieldPath } from "../../forms/schema/field-path";
import { annotationValueLabel } from "../../forms/schema/labels";
import type { SchemaField } from "../../forms/schema/schema-fields";
import { type Fields, isRecord, joined, listOf } from "../../foundation/values";
import { type DataDraft, valueAt } from "./data-draft";

const widgets = {
  string: "text",
  date: "date",
  number: "number",
  boolean: "boolean",
  enum: "select",
  array: "lines",
  object: "text",
} as const;

const optionsOf = (values: readonly string[]): readonly SelectOption[] =>
  values.map((value) => ({ value, label: annotationValueLabel(value) }));

/** Fields in euros: "1,00" is an amount, where "1" would be a quantity. */
const amounts =
  /^((montant|prix|net|salaire|cotisations|total|capital|acomptes|base|prelevement)_|(montant|ttc|tva|debit|credit|penalites)$)/;

/** Lines bear numbers of the reader's own, which would take the room of what they say. */
const isForPeople = ({ key }: SchemaField) => key !== "line_id";

/** A field of the piece's data, as forms draw it. */
export function formField(field: SchemaField): EntityFieldConfig {
  const { key, title, type, required, enumValues, enumValuesByField: rule, itemFields } = field;
  return {
    key,
    label: title,
    type: widgets[type],
    required,
    isAmount: type === "number" && amounts.test(key),
    ...(enumValues && { options: optionsOf(enumValues) }),
    ...(rule && {
      optionsFor: (row: Fields) =>
        optionsOf(rule.valuesByFieldValue[String(row[rule.field] ?? "")] ?? []),
    }),
    ...(itemFields && { fields: itemFields.filter(isForPeople).map(formField) }),
  };
}

const rates = ["20.00", "10.00", "5.50", "2.10"];

/** In place of the switch for VAT until it is answered: a total alone doesn't tell the rate within it. */
export const rateField = ({ key, title, required }: SchemaField): EntityFieldConfig => ({
  key,
  label: title,
  type: "select",
  required,
  options: [
    { value: "false", label: "Non" },
    ...rates.map((value) => ({ value, label: `Oui, à ${annotationValueLabel(value)}` })),
    { value: "true", label: "Oui, autre taux ou plusieurs" },
  ],
});

/** What a piece is for can be told once for all of it, or line by line. */
export function isRequired({ key, required }: SchemaField, beside: Fields): boolean {
  if (required || key !== "accounting_category") return required;
  const lines = listOf<Fields>(beside.lignes_economiques);
  const isToldByLine = lines.length > 0 && lines.every((line) => line[key]);
  return !isToldByLine && !beside.expense_category;
}

/** What was typed, as the data hold it; a text that is no number stays until it is put right. */
export function readTyped(field: SchemaField, value: unknown): unknown {
  const { type, itemFields = [] } = field;
  if (value === "") return null;
  if (type === "boolean" && (value === "true" || value === "false")) return value === "true";
  if (type === "number" && typeof value === "string") {
    return readFigure(formField(field), value) ?? value;
  }
  if (type !== "array") return value;
  const byKey = new Map(itemFields.map((field) => [field.key, field]));
  return listOf<Fields>(value).map((row) =>
    Object.fromEntries(
      Object.entries(row).map(([key, cell]) => {
        const field = byKey.get(key);
        return [key, field ? readTyped(field, cell) : cell];
      }),
    ),
  );
}

/** Texts that stand where numbers or days are meant, by the key of their field. */
export function unreadableTexts(
  fields: readonly SchemaField[],
  draft: DataDraft,
): ReadonlyMap<string, readonly string[]> {
  const edits = [...draft.values()];
  return new Map(
    edits.flatMap(({ path, value }) => [...wrongTexts(fieldAt(fields, path), value, path)]),
  );
}

function fieldAt(
  fields: readonly SchemaField[],
  [key, ...rest]: FieldPath,
): SchemaField | undefined {
  const field = fields.find((one) => one.key === key);
  return rest.length > 0 ? fieldAt(field?.children ?? [], rest) : field;
}

/** What a field holds, in words; of a list its lines: "300,00 · 20 %". */
export function textOfField(
  fields: readonly SchemaField[],
  path: FieldPath,
  value: unknown,
): string {
  const field = fieldAt(fields, path);
  if (!field) return annotationValueLabel(value);
  const lines = listOf<Fields>(value).map((row) =>
    joined(
      ...(field.itemFields ?? []).map(
        (item) =>
          hasEntityFieldValue(row[item.key]) && textOfField([item], [item.key], row[item.key]),
      ),
    ),
  );
  return lines.join("\u00a0; ") || formatEntityFieldValue(formField(field), value);
}

/** All that was changed, each by its name: "N° facture B2 ; TTC 1 016,06". */
export const textOfDraft = (fields: readonly SchemaField[], draft: DataDraft): string =>
  [...draft.values()]
    .map(({ path, value }) =>
      [fieldAt(fields, path)?.title, textOfField(fields, path, value)].filter(Boolean).join(" "),
    )
    .join("\u00a0; ");

function* wrongTexts(
  field: SchemaField | undefined,
  value: unknown,
  path: FieldPath,
): Iterable<readonly [string, readonly string[]]> {
  const reason = field && unreadable(formField(field), value);
  if (reason) yield [draftPathKey(path), [`${field.title}\u00a0: ${reason}`]];
  for (const [position, row] of listOf<Fields>(value).entries()) {
    for (const item of field?.itemFields ?? []) {
      yield* wrongTexts(item, row[item.key], [...path, String(position), item.key]);
    }
  }
}

/** The value that a rule looks at: anywhere in the data by a dotted path, else beside the field. */
const reference = (name: string, beside: Fields, data: Fields) =>
  name.includes(".") ? valueAt(data, name.split(".")) : beside[name];

export function isShown({ visibleWhen }: SchemaField, beside: Fields, data: Fields): boolean {
  if (!visibleWhen) return true;
  const { field, values, notValues, pattern } = visibleWhen;
  const value = reference(field, beside, data);
  if (value === undefined || value === null || value === "") return false;
  const isAmong = (some: readonly unknown[]) => some.map(String).includes(String(value));
  if (pattern) return new RegExp(pattern, "iu").test(String(value));
  if (values?.length) return isAmong(values);
  return !notValues?.length || !isAmong(notValues);
}

export function isReadOnly({ readOnlyWhen }: SchemaField, beside: Fields, data: Fields): boolean {
  if (!readOnlyWhen) return false;
  const value = reference(readOnlyWhen.field, beside, data);
  const { minLength } = readOnlyWhen;
  if (minLength === undefined) return value !== undefined && value !== null;
  return (typeof value === "string" || Array.isArray(value)) && value.length >= minLength;
}

/** How many fields hold something, in a section as in all below it. */
export function filledCount(value: unknown): number {
  if (Array.isArray(value)) return value.filter((item) => filledCount(item) > 0).length;
  if (isRecord(value))
    return listOf<number>(Object.values(value).map(filledCount)).reduce((a, b) => a + b, 0);
  return value === undefined || value === null || String(value).trim() === "" ? 0 : 1;
}

/*
 * Turns the crud header of a view into the config of its form, and a table row into the record
 * which that form opens with. The header arrives untyped, so its values are converted or checked
 * one by one. Fields are read by a function that calls itself for the fields within a line, so
 * nested ones follow the same rules.
 */
import { isReading } from "../../../platform/accounting/records/source-request";
import { lifeLabel } from "../../forms/entities/depreciation-rows";
import type {
  EntityConfig,
  EntityFieldConfig,
  FieldWidget,
  SelectOption,
} from "../../forms/entities/entity-config";
import { COMMITMENT_CONFIG, THIRD_PARTY_CONFIG } from "../../forms/entities/entity-configs";
import { FIXED_ASSET_DEFAULTS_SQL } from "../../forms/entities/entity-configs-sql";
import { type Fields, isRecord, listOf, readJson, textOf } from "../../foundation/values";

/**
 * The satisfies clause makes a misspelt widget a type error, while the wider array type lets
 * includes take any text.
 */
const widgets: readonly string[] = [
  "text",
  "number",
  "date",
  "select",
  "select-dynamic",
  "boolean",
  "lines",
] satisfies readonly FieldWidget[];

/**
 * A bare option such as "EUR" serves as both value and label.
 */
const optionOf = (option: unknown): SelectOption => {
  const { value, label } = isRecord(option) ? option : { value: option };
  return { value: textOf(value), label: textOf(label, textOf(value)) };
};

/**
 * A condition that has neither "equals" nor a list under "in" or "except" is left out of the
 * field.
 */
const isCondition = (
  condition: unknown,
): condition is NonNullable<EntityFieldConfig["visibleWhen"]> =>
  isRecord(condition) &&
  ("equals" in condition || Array.isArray(condition.in) || Array.isArray(condition.except));

/** A field as the view's author wrote it. */
function fieldOf(field: Fields): EntityFieldConfig {
  const { key, label, type, required, placeholder, mono, options, source, fields, min } = field;
  const { known, multiline, none, partOf, settings, takesNew, usual } = field;
  const condition = field.visibleWhen;
  const suggest = isRecord(field.suggest) ? field.suggest : undefined;
  const { action = "", method } = suggest ?? {};
  // An unknown widget falls back to "text". The conditional spreads leave a key out when the view
  // doesn't set it, so that it is absent rather than undefined.
  return {
    key: textOf(key),
    label: textOf(label, textOf(key)),
    type: widgets.includes(String(type)) ? (type as FieldWidget) : "text",
    required: Boolean(required),
    mono: Boolean(mono),
    multiline: Boolean(multiline),
    ...(placeholder !== undefined && { placeholder: String(placeholder) }),
    ...(Array.isArray(options) && { options: options.map(optionOf) }),
    ...(key === "useful_life_months" && { otherLabel: lifeLabel }),
    ...(source !== undefined && { source: String(source) }),
    ...(none !== undefined && { none: String(none) }),
    ...(settings !== undefined && { settings: String(settings) }),
    ...(takesNew === true && { takesNew }),
    ...(known !== undefined && { known: String(known) }),
    ...(partOf !== undefined && { partOf: String(partOf) }),
    ...(usual !== undefined && { usual: String(usual) }),
    ...(Array.isArray(fields) && { fields: fields.filter(isRecord).map(fieldOf) }),
    ...(typeof min === "number" && { min }),
    ...(isCondition(condition) && { visibleWhen: condition }),
    // It is asked while one types: nothing that changes the books may answer.
    ...(isReading(String(action), textOf(method)) && {
      suggest: suggest as unknown as NonNullable<EntityFieldConfig["suggest"]>,
    }),
  };
}

/** The form of a view's records, from the header of its file; the tools check what it names. */
export function buildEntityConfig(crud: Fields): EntityConfig {
  const { entity, action, label, deletable, searchCompany } = crud;
  const name = textOf(entity ?? action);
  // Only third parties and commitments can bring a search for existing records; it comes from
  // their built-in configs, not from the header.
  const existing = [THIRD_PARTY_CONFIG, COMMITMENT_CONFIG].find(
    ({ entityType }) => entityType === entity,
  )?.searchExisting;
  // Fixed assets get a depreciation preview and a query for defaults unless the header names its
  // own.
  const isAsset = entity === "fixed_asset";
  const preview = crud.preview ?? (isAsset ? "depreciation" : undefined);
  const defaults = crud.defaultsQuery ?? (isAsset ? FIXED_ASSET_DEFAULTS_SQL : undefined);
  // Without a label the name is made readable: "ik_action" becomes "Ik Action". A preview other
  // than the two known ones is dropped.
  const config = {
    ...(entity !== undefined && { entityType: String(entity) }),
    ...(action !== undefined && { action: String(action), method: "CREATE" }),
    label: textOf(
      label,
      name.replaceAll("_", " ").replace(/\b\w/g, (letter) => letter.toUpperCase()),
    ),
    fields: listOf(crud.fields).filter(isRecord).map(fieldOf),
    deletable: deletable === true,
    searchCompany: searchCompany === true,
    ...(existing && { searchExisting: existing }),
    ...((preview === "depreciation" || preview === "invoice") && { preview }),
    ...(defaults !== undefined && { defaultsQuery: String(defaults) }),
  };
  return config as EntityConfig;
}

/** A row as its form takes it: tables hold lists as their JSON text. */
export function recordOfRow(row: Fields, fields: readonly EntityFieldConfig[]): Fields {
  // Lists that are parsed already are left alone. Text that can't be parsed is replaced by
  // undefined, so the form never gets the raw string as its lines.
  const lists = fields.filter(({ key, type }) => type === "lines" && typeof row[key] === "string");
  return {
    ...row,
    ...Object.fromEntries(lists.map(({ key }) => [key, readJson(String(row[key]))])),
  };
}

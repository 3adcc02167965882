/*
 * Turns the JSON schema of a document into a tree of form fields. The definitions are taken from
 * the root once and handed down, since references may stand at any depth. For each property, null
 * is split off first, then references and allOf parts are folded in, and only then is the type
 * worked out. Objects and rows go through dependentMembers, which calls membersOf again, so nested
 * fields follow the same rules as those at the top. Nothing is kept between calls.
 */
import { type Fields, isRecord, listOf, recordOf } from "../../foundation/values";
import { EXCLUDED_FIELDS, enumLabelsFromValues, fieldTitle, uniqueValues } from "./labels";

/** One field of a form, as the schema of a piece's data describes it. */
export interface SchemaField {
  readonly key: string;
  readonly title: string;
  readonly type: FieldType;
  readonly required: boolean;
  readonly nullable: boolean;
  /**
   * Set for enums only; where the values depend on another field, those of its lists together.
   */
  readonly enumValues?: readonly string[];
  readonly enumLabels?: Readonly<Record<string, string>>;
  readonly enumValuesByField?: DependentEnumRule;
  /** Members of an object. */
  readonly children?: readonly SchemaField[];
  /** Members of each row of a list. */
  readonly itemFields?: readonly SchemaField[];
  readonly visibleWhen?: VisibleWhen;
  readonly readOnlyWhen?: { readonly field: string; readonly minLength?: number };
  readonly section?: string;
}

type FieldType = "string" | "date" | "number" | "boolean" | "enum" | "object" | "array";

/** The values on offer depend on what another field of the same row says. */
interface DependentEnumRule {
  readonly field: string;
  readonly valuesByFieldValue: Readonly<Record<string, readonly string[]>>;
}

interface VisibleWhen {
  readonly field: string;
  readonly values?: readonly unknown[];
  readonly notValues?: readonly unknown[];
  readonly pattern?: string;
}

/** The fields of a whole schema, in its order. */
export function resolveSchema(schema: object): readonly SchemaField[] {
  const root = recordOf(schema);
  // Both spellings of the keyword are read, `$defs` first; referenced strips either prefix to find
  // the name.
  return membersOf(root, recordOf(root.$defs ?? root.definitions));
}

function membersOf(schema: Fields, definitions: Fields): readonly SchemaField[] {
  const required = new Set(listOf<string>(schema.required));
  return Object.entries(recordOf(schema.properties)).flatMap(
    ([key, property]) => fieldOf(key, recordOf(property), definitions, required) ?? [],
  );
}

/** Members of an object or of a row, where one may decide on the values of another. */
function dependentMembers(schema: Fields, definitions: Fields): readonly SchemaField[] {
  // The table stands on the object itself, beside its properties, and is keyed by values of
  // `category_type`: under `taux_tva` an invoice lists rates such as "20.00".
  const rule = dependentEnumRule("category_type", schema["x-allowed-values-by-category_type"]);
  const members = membersOf(schema, definitions);
  if (!rule) return members;
  const enumValues = uniqueValues(rule.valuesByFieldValue);
  const enumLabels = enumLabelsFromValues(enumValues);
  return members.map((field) =>
    field.key === "value"
      ? {
          ...field,
          type: "enum",
          enumValues,
          ...(enumLabels && { enumLabels }),
          enumValuesByField: rule,
        }
      : field,
  );
}

function dependentEnumRule(field: string, table: unknown): DependentEnumRule | undefined {
  if (!isRecord(table)) return undefined;
  // Entries that are not lists of texts are dropped one by one. If none is left there is no rule,
  // and dependentMembers leaves the members as they were.
  const lists = Object.entries(table).filter(
    (entry): entry is [string, string[]] =>
      Array.isArray(entry[1]) && entry[1].every((value) => typeof value === "string"),
  );
  return lists.length > 0 ? { field, valuesByFieldValue: Object.fromEntries(lists) } : undefined;
}

function fieldOf(
  key: string,
  property: Fields,
  definitions: Fields,
  required: ReadonlySet<string>,
): SchemaField | undefined {
  if (EXCLUDED_FIELDS.has(key)) return undefined;
  const { inner, nullable } = unwrapNullable(property);
  const schema = merged(inner, definitions);

  const hasMembers = isRecord(schema.properties);
  const told = resolveType(schema, definitions);
  // Properties decide before the stated type, as allOf may bring them without one. The key matters
  // only for plain text: `updated_at` contains "date" and becomes a date, while an enum or a
  // number keeps its type.
  const type = hasMembers ? "object" : told === "string" && isDateField(key) ? "date" : told;
  const enumValues = type === "enum" ? enumValuesFromSchema(schema, definitions) : undefined;
  const enumLabels = enumLabelsFromValues(enumValues);
  const item = type === "array" ? resolved(recordOf(schema.items), definitions) : {};
  // Read from the property as written: what stands beside an anyOf is no longer in `schema` once
  // unwrapNullable has picked the other member.
  const visibleWhen = visibilityRule(property.visible_when);
  const readOnlyWhen = readOnlyRule(property.read_only_when);

  return {
    key,
    title: fieldTitle(key),
    type,
    required: required.has(key),
    nullable,
    ...(enumValues && { enumValues }),
    ...(enumLabels && { enumLabels }),
    ...(hasMembers && { children: dependentMembers(schema, definitions) }),
    ...(isRecord(item.properties) && { itemFields: dependentMembers(item, definitions) }),
    ...(visibleWhen && { visibleWhen }),
    ...(readOnlyWhen && { readOnlyWhen }),
    ...(typeof property.section === "string" && { section: property.section }),
  };
}

/** A union of one type with null is a field of that type which may be empty. */
function unwrapNullable(schema: Fields): { readonly inner: Fields; readonly nullable: boolean } {
  // Exactly two members, one of them null: string or null gives a nullable string. With string,
  // number and null the whole schema is kept, nullable is false and resolveType falls back to
  // text.
  const members = listOf(schema.anyOf).map(recordOf);
  const [other, ...more] = members.filter(({ type }) => type !== "null");
  return members.length === 2 && other && more.length === 0
    ? { inner: other, nullable: true }
    : { inner: schema, nullable: false };
}

/** What a reference names; an unknown one is an empty schema, hence a text field. */
const referenced = (reference: unknown, definitions: Fields): Fields =>
  recordOf(definitions[String(reference).replace(/^#\/(\$defs|definitions)\//, "")]);

const resolved = (schema: Fields, definitions: Fields): Fields =>
  schema.$ref ? referenced(schema.$ref, definitions) : schema;

/** A schema with what it refers to and is made of; its own words win. */
function merged({ $ref, ...own }: Fields, definitions: Fields): Fields {
  // One level of reference is followed here. The order sets who wins: allOf parts from left to
  // right, then the definition, then the property's own keys, each replacing a whole key rather
  // than mixing with it.
  const { allOf, ...rest } = $ref ? { ...referenced($ref, definitions), ...own } : own;
  const parts = listOf(allOf).map((part) => resolved(recordOf(part), definitions));
  return Object.assign({}, ...parts, rest);
}

function resolveType(schema: Fields, definitions: Fields): FieldType {
  // Asked before the type, because a list of texts may carry type string as well.
  if (enumValuesFromSchema(schema, definitions).length > 0) return "enum";
  switch (schema.type) {
    case "string":
      return schema.format === "date" ? "date" : "string";
    case "number":
    case "integer":
      return "number";
    case "boolean":
    case "object":
    case "array":
      return schema.type;
    default:
      // A reference is left over only where a definition is itself a reference, as merged has
      // already followed the first.
      return schema.$ref
        ? resolveType(referenced(schema.$ref, definitions), definitions)
        : "string";
  }
}

/** Texts only: listed numbers are typed as numbers. */
function enumValuesFromSchema(schema: Fields, definitions: Fields): string[] {
  // Gathers from nested members too: a union of enum a, b with enum b, c gives a, b, c, and the
  // set drops the repeat.
  const members = [...listOf(schema.allOf), ...listOf(schema.anyOf)].map(recordOf);
  return [
    ...new Set([
      ...listOf(schema.enum).filter((value) => typeof value === "string"),
      ...(schema.$ref ? listOf<string>(referenced(schema.$ref, definitions).enum) : []),
      ...members
        .filter(({ type }) => type !== "null")
        .flatMap((member) => enumValuesFromSchema(resolved(member, definitions), definitions)),
    ]),
  ];
}

/** Some days are described as plain texts. */
const isDateField = (key: string) => /date|periode$|periode_service_(debut|fin)/.test(key);

function visibilityRule(rule: unknown): VisibleWhen | undefined {
  const { field, values, not_values, pattern } = recordOf(rule);
  if (typeof field !== "string") return undefined;
  return {
    field,
    ...(Array.isArray(values) && { values }),
    ...(Array.isArray(not_values) && { notValues: not_values }),
    ...(typeof pattern === "string" && { pattern }),
  };
}

function readOnlyRule(rule: unknown): SchemaField["readOnlyWhen"] {
  const { field, min_length } = recordOf(rule);
  if (typeof field !== "string") return undefined;
  // Tested by type, so a min_length of 0 is kept.
  return { field, ...(typeof min_length === "number" && { minLength: min_length }) };
}

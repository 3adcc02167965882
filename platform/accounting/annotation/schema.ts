/** The part of JSON Schema that describes extracted data; pages draw their forms from it. */
export interface FieldSchema {
  readonly type?: "string" | "number" | "boolean" | "object" | "array";
  readonly format?: "date";
  /** For the agent, where a name leaves room for doubt. */
  readonly description?: string;
  /**
   * Always texts, even for VAT rates, which are written with two decimals.
   */
  readonly enum?: readonly string[];
  readonly pattern?: string;
  readonly exclusiveMinimum?: number;
  readonly properties?: Readonly<Record<string, FieldSchema>>;
  readonly required?: readonly string[];
  readonly items?: FieldSchema;
  /**
   * The name after the last slash is a key of the `$defs` at the document's root.
   */
  readonly $ref?: `#/$defs/${string}`;
  /**
   * Tells when a form shows the field, by the value of another one. `checkAnnotation` takes no
   * account of it.
   */
  readonly visible_when?: {
    readonly field: string;
    readonly values?: readonly string[];
    readonly not_values?: readonly string[];
    /** A regular expression, whatever the case. */
    readonly pattern?: string;
  };
  readonly "x-allowed-values-by-category_type"?: Readonly<Record<string, readonly string[]>>;
}

/**
 * A whole document: the three parts that are optional on a field are always there, even if empty.
 */
export interface DocumentSchema extends FieldSchema {
  readonly properties: Readonly<Record<string, FieldSchema>>;
  readonly required: readonly string[];
  readonly $defs: Readonly<Record<string, FieldSchema>>;
}

export const text: FieldSchema = { type: "string" };
export const day: FieldSchema = { type: "string", format: "date" };
export const number: FieldSchema = { type: "number" };
export const flag: FieldSchema = { type: "boolean" };
/** ISO code. */
export const currency: FieldSchema = { type: "string", pattern: "^[A-Za-z]{3}$" };
/**
 * 0 itself is excluded, not only what lies below it.
 */
export const rate: FieldSchema = { type: "number", exclusiveMinimum: 0 };

export function oneOf(values: readonly string[]): FieldSchema {
  return { type: "string", enum: values };
}

export function reference(name: string): FieldSchema {
  return { $ref: `#/$defs/${name}` };
}

/** A field that a record must have. */
interface Required {
  readonly required: FieldSchema;
}

/**
 * The mark stands around the field only until `group` moves it into the list of required names.
 */
export function must(field: FieldSchema): Required {
  return { required: field };
}

function isRequired(field: FieldSchema | Required): field is Required {
  // A group has a `required` of its own, but as an array of names, and `typeof` calls arrays
  // objects too. Without the second test, each optional group would be taken for a marked field.
  return typeof (field as Required).required === "object" && !Array.isArray(field.required);
}

export function group(
  fields: Readonly<Record<string, FieldSchema | Required>>,
): FieldSchema & Pick<DocumentSchema, "properties" | "required"> {
  // From `ttc: must(number)` and `tva: number` come two plain properties and the required names
  // `["ttc"]`.
  const entries = Object.entries(fields);
  return {
    type: "object",
    properties: Object.fromEntries(
      entries.map(([key, field]) => [key, isRequired(field) ? field.required : field]),
    ),
    required: entries.filter(([, field]) => isRequired(field)).map(([key]) => key),
  };
}

/**
 * Takes the fields of one item, not a schema: `must` inside it applies to every item, while `must`
 * around the list asks for the list itself.
 */
export function list(fields: Readonly<Record<string, FieldSchema | Required>>): FieldSchema {
  return { type: "array", items: group(fields) };
}

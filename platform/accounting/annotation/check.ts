/*
 * Walks extracted data along the schema of its document type, converting values on the way and
 * noting what doesn't fit. `check` resolves a reference, then hands a value to `checkRecord`, to
 * `checkList` or to the parser that `scalar` picks; the first two call it again for their members.
 * All of them add to the two error lists of the one call. The input isn't changed: the result is
 * built anew.
 */
import { z } from "zod";
import * as fields from "../core/fields";
import type { ValidationError } from "../records/refusals";
import { type DocumentType, documentSchemas } from "./documents";
import type { FieldSchema } from "./schema";

/**
 * Keys and list positions from the root down, such as `montants`, `detail_ht`, 0, `taux_tva`.
 */
type Path = readonly (string | number)[];

interface CheckedData {
  /** The data with loose values brought into the type of their field. */
  readonly data: Readonly<Record<string, unknown>>;
  /** Values of the wrong type or outside of their enumeration: the data are refused. */
  readonly wrong: readonly ValidationError[];
  /** Required fields without value: the piece waits for them. */
  readonly missing: readonly ValidationError[];
}

/** Compares extracted data with the schema of their document type; unknown keys stay as they are. */
export function checkAnnotation(
  type: DocumentType,
  data: Readonly<Record<string, unknown>>,
): CheckedData {
  const schema = documentSchemas[type];
  const definitions: Readonly<Record<string, FieldSchema>> = schema.$defs;
  const wrong: ValidationError[] = [];
  const missing: ValidationError[] = [];

  const check = (given: FieldSchema, value: unknown, path: Path): unknown => {
    // `#/$defs/Party` is cut to `Party`. Only one step is followed, so a definition must not be a
    // bare reference itself.
    const field = given.$ref ? definitions[given.$ref.slice("#/$defs/".length)] : given;
    // An empty value is never wrong: whether it may be empty is for the record around it to say.
    // `undefined` becomes `null`, while an empty text stays.
    if (!field || isNone(value)) return value ?? null;
    if (field.properties) return checkRecord(field, value, path);
    if (field.items) return checkList(field.items, value, path);
    const result = scalar(field).safeParse(value);
    if (result.success) return result.data;
    const [issue] = result.error.issues;
    wrong.push({
      loc: path,
      msg: issue?.message ?? "Valeur non prévue",
      ...fields.allowedBy(issue),
    });
    // A refused value goes back as it came, so the data still show what was read.
    return value;
  };

  const checkRecord = (field: FieldSchema, value: unknown, path: Path): unknown => {
    const record = fields.record.safeParse(value);
    if (!record.success) {
      wrong.push({ loc: path, msg: "Données structurées attendues" });
      return value;
    }
    // Looks at the values as given, before conversion. 0 and `false` count as values; an empty
    // list doesn't. A group that is absent isn't entered, so its own required fields aren't
    // reported.
    for (const key of field.required ?? []) {
      const value = record.data[key];
      if (isNone(value) || (Array.isArray(value) && value.length === 0)) {
        missing.push({ loc: [...path, key], msg: "Valeur obligatoire" });
      }
    }
    return Object.fromEntries(
      Object.entries(record.data).map(([key, member]) => {
        // `hasOwn` keeps a key such as `constructor` from being found on the prototype and taken
        // for a field.
        const known = field.properties && Object.hasOwn(field.properties, key);
        return [key, known ? check(field.properties[key] ?? {}, member, [...path, key]) : member];
      }),
    );
  };

  const checkList = (item: FieldSchema, value: unknown, path: Path): unknown => {
    if (Array.isArray(value)) {
      return value.map((member, index) => check(item, member, [...path, index]));
    }
    wrong.push({ loc: path, msg: "Liste attendue" });
    return value;
  };

  const checked = checkRecord(schema, data, []) as Readonly<Record<string, unknown>>;
  return { data: checked, wrong, missing };
}

function isNone(value: unknown): boolean {
  return value === null || value === undefined || value === "";
}

/**
 * The order of the cases matters: a rate is also of type number, and days and currencies are also
 * strings, so the narrower tests come before the general ones.
 */
function scalar(field: FieldSchema) {
  if (field.enum) {
    const values = field.enum as readonly [string, ...string[]];
    // Rates are texts with two decimals, but come as numbers as well.
    return z.preprocess((value) => {
      // 20 and "20" both become "20.00". An empty text and booleans are kept out because `Number`
      // would make them 0 or 1. A word becomes "NaN", isn't found in the list and goes on
      // unchanged to be compared as it is.
      const decimal = value === "" || typeof value === "boolean" ? "" : Number(value).toFixed(2);
      return values.includes(decimal) ? decimal : value;
    }, fields.choice(values));
  }
  if (field.format === "date") return fields.day;
  if (field.exclusiveMinimum === 0) {
    // The text is made a number first, so "-0,9" is refused for its sign and not for its comma.
    return fields.number.pipe(z.number().positive("Nombre supérieur à 0 attendu"));
  }
  if (field.type === "number") return fields.number;
  if (field.type === "boolean") return fields.boolean;
  if (field.pattern) {
    // The message speaks of three letters because `currency` is the one field schema with a
    // pattern; another pattern would need words of its own.
    return fields.text.pipe(
      z.string().regex(new RegExp(field.pattern), "Code de trois lettres attendu, par exemple USD"),
    );
  }
  return fields.text;
}

/*
 * Checks the resolver against the app's own document schemas and against a small one made up here.
 * The first test walks the fields at any depth and wants a label for their keys and listed values.
 * The others pin single facts of an invoice, and the type and nullability that different spellings
 * of a schema lead to.
 */
import { expect, test } from "vitest";
import { documentSchemas } from "../../../platform/accounting/annotation/documents";
import { fieldLabels } from "./field-labels";
import { resolveSchema, type SchemaField } from "./schema-fields";
import { valueLabels } from "./value-labels";

/**
 * A field first, then what it holds, so labels missing deep inside rows are found too.
 */
const everyField = (fields: readonly SchemaField[]): readonly SchemaField[] =>
  fields.flatMap((field) => [
    field,
    ...everyField(field.children ?? []),
    ...everyField(field.itemFields ?? []),
  ]);

test("all that the tools read from pieces has French words", () => {
  const fields = Object.values(documentSchemas).flatMap((schema) =>
    everyField(resolveSchema(schema)),
  );
  // Without it, a walk that finds nothing would pass both checks for empty lists below.
  expect(fields.length).toBeGreaterThan(100);
  expect(fields.filter(({ key }) => !fieldLabels[key]).map(({ key }) => key)).toEqual([]);
  const values = new Set(fields.flatMap(({ enumValues }) => enumValues ?? []));
  // These two may be shown as they are, without an entry in valueLabels.
  const codes = new Set(["SIREN", "SIRET"]);
  expect([...values].filter((value) => !valueLabels[value] && !codes.has(value))).toEqual([]);
});

test("an invoice's fields follow its schema, references and rules included", () => {
  const fields = resolveSchema(documentSchemas.FACTURE);
  const field = (key: string) => fields.find((one) => one.key === key);

  expect(field("confidence")).toBeUndefined();
  expect(field("date_facture")).toMatchObject({ type: "date", required: true });
  expect(field("booking_rate")?.visibleWhen).toEqual({ field: "devise", notValues: ["EUR"] });
  expect(field("sender")?.children?.map(({ title }) => title)).toContain("N° SIREN/SIRET");
  // Skips the first member: the rate is taken by its place in the row.
  const [, rate] =
    field("montants")?.children?.find(({ key }) => key === "detail_ht")?.itemFields ?? [];
  expect(rate).toMatchObject({ type: "enum", enumLabels: { "5.50": "5,5\u00a0%" } });
  const value = field("fiscal_categories")?.itemFields?.find(({ key }) => key === "value");
  expect(value?.enumValuesByField?.valuesByFieldValue.taux_tva).toContain("20.00");
});

test("schemas written in other ways give the same fields", () => {
  // `both` has three members and so is no plain union with null: it ends as text, not nullable.
  // `updated_at` becomes a date by its key, and `lost` names no definition.
  const schema = {
    definitions: { Kind: { type: "string", enum: ["a", "b"] }, Row: { properties: { n: {} } } },
    properties: {
      kind: { anyOf: [{ $ref: "#/definitions/Kind" }, { type: "null" }] },
      both: { anyOf: [{ type: "string" }, { type: "number" }, { type: "null" }] },
      made: { allOf: [{ $ref: "#/definitions/Row" }, { section: "x" }] },
      rows: { type: "array", items: { $ref: "#/definitions/Row" } },
      updated_at: { type: "string" },
      lost: { $ref: "#/definitions/Gone" },
    },
  };
  expect(
    resolveSchema(schema).map(({ key, type, nullable }) => `${key} ${type}${nullable ? "?" : ""}`),
  ).toEqual([
    "kind enum?",
    "both string",
    "made object",
    "rows array",
    "updated_at date",
    "lost string",
  ]);
});

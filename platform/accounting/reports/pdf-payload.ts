/*
 * Describes the JSON that a printed report must have and gives the types drawn from it. Fields
 * left out are filled with defaults while parsing, so the code that prints can rely on them;
 * sections are told apart by their type.
 */
import { z } from "zod";

/** What the pages send to be printed: sections on pages, in the order of the document. */
const cellMap = <Schema extends z.ZodType>(value: Schema) =>
  z.record(z.string(), value).optional().default({});

/**
 * The maps go by column name, and a missing map becomes {}. Their values may be null, so a reader
 * must expect both a missing key and an empty cell.
 */
const formRow = z.object({
  cell_label: z.string().default(""),
  row_type: z.string().default(""),
  depth: z.number().default(0),
  pdf_codes: cellMap(z.string().nullable()),
  amounts: cellMap(z.number().nullable()),
  text_values: cellMap(z.string().nullable()),
  group_columns: z.array(z.string()).optional(),
  checkbox: z.object({ checked: z.boolean(), pdf_code: z.string().nullish() }).nullish(),
  text_field: z.object({ value: z.string().nullish(), pdf_code: z.string().nullish() }).nullish(),
  sub_rows: z
    .array(
      z.object({
        label: z.string(),
        pdf_code: z.string().nullish(),
        amount: z.number().nullish(),
        text_value: z.string().nullish(),
        column: z.string(),
      }),
    )
    .optional(),
});

export type FormRow = z.output<typeof formRow>;

/**
 * A section with any other type fails the whole payload. Rows of a table are lists of strings in
 * the order of its columns, whereas the footer names columns by their key.
 */
const section = z.discriminatedUnion("type", [
  z.object({ type: z.literal("heading"), level: z.number(), text: z.string() }),
  z.object({ type: z.literal("paragraph"), text: z.string() }),
  z.object({
    type: z.literal("table"),
    columns: z.array(
      z.object({
        key: z.string(),
        label: z.string(),
        align: z.enum(["L", "R"]).default("L"),
        /** How its cells are written, where they don't say it: 2026.014 may be an invoice. */
        kind: z.enum(["amount", "number", "text"]).optional(),
      }),
    ),
    rows: z.array(z.array(z.string())),
    footer: z
      .object({
        type: z.literal("sum"),
        columns: z.array(z.string()),
        /** Where some rows count in others. */
        sums: z.record(z.string(), z.number()).optional(),
      })
      .optional(),
  }),
  z.object({
    type: z.literal("metrics"),
    items: z.array(z.object({ label: z.string(), value: z.string() })),
  }),
  z.object({
    type: z.literal("form_table"),
    dynamic_columns: z.array(z.string()).default([]),
    rows: z.array(formRow),
    title: z.string().default(""),
    show_codes: z.boolean().default(true),
  }),
]);

/**
 * The type after parsing, with defaults in place; the input type below lets a page leave those
 * fields out.
 */
export type PayloadSection = z.output<typeof section>;
/** What pages write of one. */
export type PdfSection = z.input<typeof section>;

/**
 * Only pages and company must be there: company may be {}, as its fields have defaults. Keys not
 * named here are dropped by zod, not refused.
 */
export const pdfPayload = z.object({
  title: z.string().default("Sans titre"),
  company: z.object({ name: z.string().default(""), siren: z.string().default("") }),
  period: z.string().default(""),
  generated_date: z.string().default(""),
  pages: z.array(z.object({ sections: z.array(section) })),
});

export type PdfExportPayload = z.input<typeof pdfPayload>;

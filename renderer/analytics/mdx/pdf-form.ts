/*
 * Turns the columns and rows of a source into the form section that the printer gets. The rows are
 * grouped, then cut down by the options of the tag, and at last flattened into one list. Rows that
 * only name columns aren't printed: each line carries the columns named last above it, so the rows
 * have to be walked in order.
 */
import type { PdfSection } from "../../../platform/accounting/reports/pdf-payload";
import { applyFormOptions, type FormAttributes, formOptions } from "../official-forms/form-options";
import { groupFormRows } from "../official-forms/form-rows";
import type { ByColumn, FormCell, FormRow } from "../official-forms/rows";
import type { MdxReportData } from "../sources/contexts";

type FormSection = Extract<PdfSection, { type: "form_table" }>;

/**
 * Keeps the keys and reads one field of each cell, so that codes, amounts and texts become three
 * records with the same columns.
 */
const mapCells = <Value>(cells: ByColumn<FormCell>, read: (cell: FormCell) => Value) =>
  Object.fromEntries(Object.entries(cells).map(([column, cell]) => [column, read(cell)]));

/** An official form for the printer, by the options that its tag is written with. */
export function formSection(
  attributes: FormAttributes,
  { columns, rows }: MdxReportData,
): FormSection {
  const options = formOptions(attributes);
  const form = applyFormOptions(groupFormRows(columns, rows), options);
  // Changed by printed while flatMap walks the rows. Lines before the first "columns" row get an
  // empty list.
  let shown: readonly string[] = [];
  const printed = (row: FormRow): NonNullable<FormSection["rows"]>[number][] => {
    if (row.kind === "columns") {
      shown = row.columns;
      return [];
    }
    const { label: cell_label, depth } = row;
    if (row.kind === "heading") return [{ cell_label, depth, row_type: "SECTION" }];
    const { cells, checkbox, textField, parts } = row;
    // The parts stay inside their line as sub_rows, each with its own column and code.
    return [
      {
        cell_label,
        depth,
        row_type: "LINE",
        group_columns: [...shown],
        pdf_codes: mapCells(cells, ({ code }) => code),
        amounts: mapCells(cells, ({ amount }) => amount),
        text_values: mapCells(cells, ({ text }) => text),
        ...(checkbox && {
          checkbox: { checked: checkbox.amount !== 0, pdf_code: checkbox.code },
        }),
        ...(textField && { text_field: { value: textField.text, pdf_code: textField.code } }),
        sub_rows: parts.map(({ label, code, amount, text, column }) => ({
          label,
          pdf_code: code,
          amount,
          text_value: text,
          column,
        })),
      },
    ];
  };
  return {
    type: "form_table",
    dynamic_columns: [...form.columns],
    rows: form.rows.flatMap(printed),
    show_codes: options.showsBoxes,
  };
}

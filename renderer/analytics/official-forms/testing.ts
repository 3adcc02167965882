/*
 * Lets tests write a form as short tuples, which become the column names and rows of values that
 * groupFormRows takes.
 */
import { groupFormRows } from "./form-rows";

/** A printed cell, or without a column a heading. */
export type MadeCell = readonly [
  label: string,
  order: number,
  column?: string | null,
  amount?: number | null,
  more?: Readonly<Record<string, unknown>>,
];

const fields = ["cell_label", "display_order", "column_type", "amount", "row_type", "depth"];
const others = ["cell_ref", "pdf_code", "column_group", "cross_refs", "amount_n1", "text_value"];

export const formOf = (...cells: readonly MadeCell[]) =>
  groupFormRows(
    [...fields, ...others],
    cells.map(([cell_label, display_order, column_type = null, amount = 0, more]) => {
      const row_type = column_type ? "DECLARATIVE" : "SECTION";
      // The extras come last, so they can replace a field set before them, such as row_type. Names
      // that a cell doesn't have are filled with null below.
      const cell = { cell_label, display_order, column_type, amount, row_type, ...more };
      return [...fields, ...others].map((name) => (cell as Record<string, unknown>)[name] ?? null);
    }),
  );

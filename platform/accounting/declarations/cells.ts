import type { Reader } from "../core/database";

/** One printed cell of a form with its value. */
export interface FormCell {
  readonly form_code: string;
  readonly cell_ref: string;
  /** The code printed beside it; none where nobody has read it on the form. */
  readonly box: string | null;
  readonly label: string;
  readonly row_type: "SECTION" | "GROUP_HEADER" | "DECLARATIVE" | "CALCULATION" | "EDI_ONLY";
  readonly column: string | null;
  readonly display_order: number;
  readonly depth: number;
  readonly amount: number | null;
  readonly is_rate: boolean;
  readonly text_value: string | null;
}

/** The cells of forms as the books of a period stand, in printed order. */
export function loadCells(
  tx: Reader,
  periodId: string,
  forms: readonly string[],
): Promise<FormCell[]> {
  return tx.all(
    `WITH value AS MATERIALIZED (SELECT * FROM form_values($1, $2))
     SELECT cell.form_code, cell.cell_ref, printed_label(cell_label, end_date) AS label, row_type, column_type AS column,
       display_order, depth, amount, text_value,
       coalesce(cross_refs ->> 'value_unit' = 'percent', false) AS is_rate,
       coalesce(pdf_code, substring(cell.cell_ref FROM '^([0-9A-Z]+)_(BASE_HT|TAXE)$')) AS box
     FROM ref_fiscal_form_cell cell
     JOIN period ON period.id = $1 AND end_date BETWEEN valid_from AND valid_to
     LEFT JOIN value ON value.form_code = cell.form_code AND value.cell_ref = cell.cell_ref
     WHERE cell.form_code = ANY ($2)
     ORDER BY array_position($2, cell.form_code), display_order, cell.cell_ref`,
    [periodId, forms],
  );
}

/** Whether somebody reads it: neither a heading, nor a step of the calculation, nor empty. */
export function isFilled({ row_type, amount, text_value }: FormCell): boolean {
  if (row_type === "SECTION" || row_type === "EDI_ONLY") return false;
  return (amount !== null && amount !== 0) || Boolean(text_value);
}

export function amountIn(cells: readonly FormCell[], ref: string, form?: string): number {
  const found = cells.find(
    ({ cell_ref, form_code }) => cell_ref === ref && (!form || form_code === form),
  );
  return found?.amount ?? 0;
}

/** Null, not nothing: the figure is left out, since it could only be guessed. */
export function isUnknown(cells: readonly FormCell[], ref: string, form?: string): boolean {
  return cells.some(
    ({ cell_ref, form_code, amount }) =>
      cell_ref === ref && (!form || form_code === form) && amount === null,
  );
}

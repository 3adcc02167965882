import { fileNameOf } from "../../../../platform/accounting/records/names";
import type { DataTableColumn } from "../../../tables/data-table/columns";
import { cellOf, type TableRow } from "../../../tables/row";

/**
 * Spreadsheets run such a text, and banks and customers may have written it. French ones begin a cell after each
 * ";", whatever stands in quotes.
 */
const beforeFormula = /(?<=^|[;\r\n])(?="*(?:=|[+@-].*[(|!]))/gs;

const written = (value: unknown) => {
  const text = String(value ?? "").replace(beforeFormula, "'");
  return /[",\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
};

/** The rows as other programs read them: plain values, with the mark by which they know UTF-8. */
export function tableCsv(columns: readonly DataTableColumn[], rows: readonly TableRow[]): string {
  const head = columns.map(({ label }) => written(label)).join(",");
  const lines = rows.map((row) => columns.map(({ key }) => written(cellOf(row, key))).join(","));
  return `\ufeff${head}\n${lines.join("\n")}`;
}

/** What the dialog proposes: the view's title. */
export const csvName = (title = "") => `${fileNameOf(title) || "export"}.csv`;

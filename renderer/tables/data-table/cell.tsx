import type { JSX } from "solid-js";
import { cellOf, hasCellValue } from "../row";
import type { DataTableColumn } from "./columns";

export const MissingValue = () => <span class="tolvo-table-none">—</span>;

/** What stands in a cell: as its column writes it, else the raw value. */
export function cellContent<Row extends object>(
  column: DataTableColumn<Row>,
  row: Row,
): JSX.Element {
  if (column.render) return column.render(row);
  const value = cellOf(row, column.key);
  return hasCellValue(value) ? String(value) : <MissingValue />;
}

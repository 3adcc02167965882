import { cellAt, countRows } from "../../../../platform/accounting/records/packed-table";
import { sameList } from "../../../foundation/values";
import type { TableRow } from "../../../tables/row";
import type { SourceCells } from "../../sources/contexts";

/**
 * The rows of a source by the names of their columns. A table knows them by their object: those that a
 * change of the books left as they are stay the same.
 */
export function createTableRows() {
  let before: { columns: readonly string[]; rows: readonly TableRow[] } = { columns: [], rows: [] };
  return (columns: readonly string[], cells: SourceCells): readonly TableRow[] => {
    const fields = cells.map((column, place) => ({ column, name: columns[place] ?? "" }));
    const empty = Object.fromEntries(columns.map((name) => [name, null]));
    function toRow(index: number): TableRow {
      // Copies of one record are made many times as fast as records that grow name by name.
      const row: Record<string, unknown> = { ...empty };
      for (const { column, name } of fields) row[name] = cellAt(column, index);
      return row;
    }
    const known = sameList(columns, before.columns) ? before.rows : [];
    const isKept = (index: number, row: TableRow | undefined) =>
      row !== undefined && fields.every(({ column, name }) => cellAt(column, index) === row[name]);

    const count = countRows(cells);
    const most = Math.min(count, known.length);
    const moved = known.length - count;
    let head = 0;
    while (head < most && isKept(head, known[head])) head++;
    let tail = count;
    while (tail > count - most + head && isKept(tail - 1, known[tail - 1 + moved])) tail--;
    const rows = Array.from({ length: count }, (_, index) => {
      const kept = index < head ? known[index] : index >= tail ? known[index + moved] : undefined;
      return kept ?? toRow(index);
    });
    before = { columns, rows };
    return rows;
  };
}

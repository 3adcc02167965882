import { sameList } from "../../../foundation/values";
import type { TableRow } from "../../../tables/row";
import type { SourceRow } from "../../sources/contexts";

interface Rows {
  readonly columns: readonly string[];
  readonly cells: readonly SourceRow[];
  readonly rows: readonly TableRow[];
}

/** Copies of one record are made many times as fast as records that grow name by name. */
function rowMaker(columns: readonly string[]) {
  const empty: Record<string, unknown> = Object.fromEntries(columns.map((name) => [name, null]));
  return (cells: SourceRow): TableRow => {
    const row = { ...empty };
    for (const [place, name] of columns.entries()) row[name] = cells[place];
    return row;
  };
}

/**
 * The rows of a source by the names of their columns. A table knows them by their object: those that a
 * change of the books left as they are stay the same.
 */
export function createTableRows() {
  let before: Rows = { columns: [], cells: [], rows: [] };
  return (columns: readonly string[], cells: readonly SourceRow[]): readonly TableRow[] => {
    const known = sameList(columns, before.columns) ? before : { cells: [], rows: [] };
    const most = Math.min(cells.length, known.cells.length);
    const moved = known.cells.length - cells.length;
    let head = 0;
    while (head < most && sameList(cells[head], known.cells[head])) head++;
    let tail = cells.length;
    while (
      tail > cells.length - most + head &&
      sameList(cells[tail - 1], known.cells[tail - 1 + moved])
    ) {
      tail--;
    }
    const toRow = rowMaker(columns);
    const rows = cells.map((row, index) => {
      const kept =
        index < head ? known.rows[index] : index >= tail ? known.rows[index + moved] : undefined;
      return kept ?? toRow(row);
    });
    before = { columns, cells, rows };
    return rows;
  };
}

/*
 * Shows one page of a database table. The database context holds the rows as arrays of values
 * beside a list of column names; here they become records keyed by name, and the names become
 * column definitions for the data table. Sorting and paging never reorder rows locally: each calls
 * `loadTableData`, and the view follows whatever `tableData` then returns.
 */
import { createMemo, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { DataTableColumn } from "../../tables/data-table/columns";
import { TolvoDataTable } from "../../tables/data-table/data-table";
import { cellOf, type TableRow } from "../../tables/row";
import "./table-viewer.css";

/**
 * Objects and arrays come out as JSON, undefined as an empty string. Null is taken earlier by
 * `render`, which draws it apart from a text that says "null".
 */
const formatCell = (value: unknown) =>
  typeof value === "object" ? JSON.stringify(value) : String(value ?? "");

const columnOf = (name: string): DataTableColumn => ({
  key: name,
  label: name,
  render: (row) => {
    const value = cellOf(row, name);
    return value === null ? <span class="tolvo-table-none">null</span> : formatCell(value);
  },
});

/** One table of the company's database, as it is. The database sorts it and cuts it into pages. */
export function TableViewer(props: { table: string }) {
  const database = useDatabase();
  const data = () => database.tableData(props.table);
  // Rows of the whole table, from which the page count follows: 101 rows at a limit of 50 make 3
  // pages, and 0 rows still make 1.
  const total = () => data()?.total ?? 0;
  const columns = createMemo(() => (data()?.columns ?? []).map(columnOf));
  // Pairs values with names by position: columns `id, name` and values `7, "x"` give `{ id: 7,
  // name: "x" }`. Of two columns with one name, the later value stays.
  const rows = createMemo((): TableRow[] =>
    (data()?.rows ?? []).map((values) =>
      Object.fromEntries((data()?.columns ?? []).map((name, index) => [name, values[index]])),
    ),
  );

  // Only a column already sorted upwards turns downwards; another column, or a third click, starts
  // upwards. The page goes back to 0, as its old number would mean other rows in the new order.
  function changeSort(sort: string) {
    const isAgain = data()?.sort === sort && data()?.order === "asc";
    void database.loadTableData(props.table, { page: 0, sort, order: isAgain ? "desc" : "asc" });
  }

  return (
    <div class="tolvo-table-viewer">
      <div class="tolvo-table-viewer-head">
        <OutlineIcon name="database" />
        <span class="tolvo-table-viewer-name">{props.table}</span>
        <span>
          {total()} row{total() === 1 ? "" : "s"}
        </span>
        <Show when={data()?.loading}>
          <span class="tolvo-table-viewer-state">Loading...</span>
        </Show>
      </div>
      <TolvoDataTable
        columns={columns()}
        rows={rows()}
        loading={data()?.loading}
        emptyMessage={data()?.error ? `Error: ${data()?.error}` : "No data"}
        page={data()?.page ?? 0}
        totalPages={Math.max(1, Math.ceil(total() / (data()?.limit ?? 50)))}
        onPageChange={(page) => void database.loadTableData(props.table, { page })}
        sort={data()?.sort}
        order={data()?.order ?? "asc"}
        onSort={changeSort}
      />
    </div>
  );
}

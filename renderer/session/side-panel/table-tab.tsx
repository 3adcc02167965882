/*
 * Asks the database for one table's data when mounted, and leaves the drawing to the table viewer.
 */
import { onMount } from "solid-js";
import { useDatabase } from "../../data/context";
import { TableViewer } from "../../viewers/table/table-viewer";

/** A table of the company's database. */
export function TableTab(props: { table: string }) {
  const database = useDatabase();
  onMount(() => void database.loadTableData(props.table));
  return <TableViewer table={props.table} />;
}

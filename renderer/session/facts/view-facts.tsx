/*
 * Turns the columns, kinds and rows of a view into a local data table. The readable columns are
 * picked first, then each gets a title, an alignment and a renderer suited to its kind. An error
 * replaces the whole table with a failed state.
 */
import { createMemo, Show } from "solid-js";
import type { ColumnKind, ColumnKinds } from "../../../platform/accounting/records/table-page";
import { plainReason } from "../../data/plain-reason";
import type { Fields } from "../../foundation/values";
import { PlaceState } from "../../kit/place-state/place-state";
import { formatAmount } from "../../tables/amount";
import type { DataTableColumn } from "../../tables/data-table/columns";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import { cellOf, hasCellValue, type TableRow } from "../../tables/row";
import { readableColumns, textOf, titleOf } from "./view-columns";

/** Texts of any length take the room that is left. */
const isLong = (name: string) => /label|libelle|name|description/i.test(name);

/**
 * The kind may be undefined, in which case the cell is rendered as text. A condition that is false
 * spreads to nothing, so the option is left off.
 */
const columnOf = (name: string, kind: ColumnKind | undefined): DataTableColumn => ({
  key: name,
  label: titleOf(name),
  ...((kind === "amount" || kind === "number") && { align: "right" as const }),
  ...(isLong(name) && { grow: true }),
  render: (row) => {
    const value = cellOf(row, name);
    // Comes before the formatters, which would otherwise be handed empty values.
    if (!hasCellValue(value)) return <span class="tolvo-table-none">—</span>;
    if (kind === "amount") return formatAmount(value);
    // Numbers keep their own decimals with a French comma: 3.5 reads "3,5" and 12 stays "12".
    return kind === "number" ? String(value).replace(".", ",") : textOf(name, value);
  },
});

/** A view of the books as a plain table. */
export function ViewFacts(props: {
  columns: readonly string[];
  kinds: ColumnKinds;
  rows: readonly Fields[];
  error?: string | undefined;
}) {
  // Which columns are shown depends on the rows too, so a column can appear once a row fills it.
  const columns = createMemo(() =>
    readableColumns(props.columns, props.rows).map((name) => columnOf(name, props.kinds[name])),
  );
  return (
    <Show
      when={!props.error}
      fallback={
        <PlaceState state="failed" title="Vue illisible" message={plainReason(props.error ?? "")} />
      }
    >
      <TolvoLocalDataTable
        rows={props.rows as readonly TableRow[]}
        columns={columns()}
        countLabel="ligne"
        emptyMessage="Aucune donnée"
      />
    </Show>
  );
}

import { createMemo, Show } from "solid-js";
import { plainReason } from "../../data/plain-reason";
import type { Fields } from "../../foundation/values";
import { PlaceState } from "../../kit/place-state/place-state";
import { formatAmount } from "../../tables/amount";
import type { DataTableColumn } from "../../tables/data-table/columns";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import { cellOf, hasCellValue, type TableRow } from "../../tables/row";
import { readableColumns, textOf, titleOf } from "./view-columns";

const isAmount = (name: string) =>
  /amount|debit|credit|solde|balance|montant|total|^ca_|^achats_/i.test(name);
/** Numbers that are no money. */
const isCount = (name: string) => /_(count|days)$/.test(name);
const isText = (name: string) => /label|libelle|name|description/i.test(name);

const columnOf = (name: string): DataTableColumn => ({
  key: name,
  label: titleOf(name),
  ...((isAmount(name) || isCount(name)) && { align: "right" as const }),
  ...(isText(name) && { grow: true }),
  render: (row) => {
    const value = cellOf(row, name);
    if (!hasCellValue(value)) return <span class="tolvo-table-none">—</span>;
    if (isAmount(name)) return formatAmount(value) || String(value);
    return textOf(name, value);
  },
});

/** A view of the books as a plain table. */
export function ViewFacts(props: {
  columns: readonly string[];
  rows: readonly Fields[];
  error?: string | undefined;
}) {
  const columns = createMemo(() => readableColumns(props.columns, props.rows).map(columnOf));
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

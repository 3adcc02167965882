import { createMemo, Show } from "solid-js";
import { natureLabel } from "../../../platform/accounting/records/labels";
import type { Fields } from "../../foundation/values";
import { PlaceState } from "../../kit/place-state/place-state";
import { formatAmount } from "../../tables/amount";
import type { DataTableColumn } from "../../tables/data-table/columns";
import { formatDisplay } from "../../tables/date-field/days";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import { cellOf, type TableRow } from "../../tables/row";

const isAmount = (name: string) => /amount|debit|credit|solde|balance|montant|total/i.test(name);
const isText = (name: string) => /label|libelle|name|description/i.test(name);

/** Names of columns that an owner would stumble over. */
const titles: Readonly<Record<string, string>> = {
  account_code: "Compte",
  account_label: "Libellé du compte",
  libelle: "Libellé",
  debit: "Débit",
  credit: "Crédit",
  piece: "Pièce",
  piece_nature: "Nature",
  doc_date: "Date",
};
const titleOf = (name: string) =>
  titles[name] ?? name.charAt(0).toUpperCase() + name.slice(1).replaceAll("_", " ");

const columnOf = (name: string): DataTableColumn => ({
  key: name,
  label: titleOf(name),
  ...(isAmount(name) && { align: "right" as const }),
  ...(isText(name) && { grow: true }),
  render: (row) => {
    const value = cellOf(row, name);
    if (value === null || value === "") return <span class="tolvo-table-none">—</span>;
    if (isAmount(name)) return formatAmount(value) || String(value);
    if (/nature$/.test(name)) return natureLabel(String(value));
    return typeof value === "object" ? JSON.stringify(value) : formatDisplay(String(value));
  },
});

/** A view of the books as a plain table. */
export function ViewFacts(props: {
  columns: readonly string[];
  rows: readonly Fields[];
  error?: string | undefined;
}) {
  const columns = createMemo(() => props.columns.map(columnOf));
  return (
    <Show
      when={!props.error}
      fallback={<PlaceState state="failed" title="Vue illisible" message={props.error} />}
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

import { Show } from "solid-js";
import { formatDate } from "../../forms/document-values";
import { TolvoTag } from "../../kit/tag/tag";
import { formatAmount } from "../../tables/amount";
import type { DataTableColumn } from "../../tables/data-table/columns";
import { formatDisplay } from "../../tables/date-field/days";
import "./statement-tables.css";

interface StatementRow {
  readonly date: string | null;
  readonly label: string;
  readonly amount: number | null;
}

interface StateRow {
  readonly state: string;
  /** None for what is done: only what is open catches the eye. */
  readonly tone?: "warning" | "critical" | undefined;
}

/** What the search finds of these columns: days and amounts as they are shown, and as programs write them. */
export const toldInStatement = ({ date, label, amount }: StatementRow) =>
  [
    ...(date ? [date, formatDate(date), formatDisplay(date)] : []),
    ...[label, amount, amount !== null && formatAmount(amount)],
  ].join(" ");

/** What every table of a statement begins with. */
export const statementColumns: readonly DataTableColumn<StatementRow>[] = [
  {
    key: "date",
    class: "statement-date",
    label: "Date",
    filter: { type: "date" },
    render: ({ date }) => date && formatDate(date),
  },
  {
    key: "label",
    class: "statement-label",
    label: "Opération",
    grow: true,
    filter: { type: "text" },
  },
  {
    key: "amount",
    class: "statement-amount",
    label: "Montant",
    align: "right",
    filter: { type: "number" },
    render: ({ amount }) => amount !== null && formatAmount(amount),
  },
];

export const stateColumn = {
  key: "state",
  class: "statement-state",
  label: "Statut",
  tag: true,
  filter: { type: "select-auto" },
  render: ({ state, tone }: StateRow) => (
    <Show when={tone} fallback={<span class="statement-quiet">{state}</span>}>
      <TolvoTag variant={tone}>{state}</TolvoTag>
    </Show>
  ),
} satisfies DataTableColumn<StateRow>;

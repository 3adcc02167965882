import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import { TolvoTag } from "../../kit/tag/tag";
import type { Tone } from "../../kit/tone";
import { formatAmount } from "../../tables/amount";
import { formatDisplay } from "../../tables/date-field/days";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import {
  statementTransactionAccountingStatus,
  statementTransactionPendingReconciliation,
} from "../records/statement";

/** Which question about a statement's movements is asked. */
export type StatementView = "reconciliation" | "accounting";

const bookings = {
  unposted: ["À comptabiliser", "warning"],
  pending: ["À valider", "warning"],
  approved: ["Validée", "success"],
  rejected: ["Refusée", "critical"],
} as const satisfies Readonly<Record<string, readonly [string, Tone]>>;

/** Whether a movement is explained, or what became of its entry. */
function stateOf(movement: BankTransactionRecord, view: StatementView): readonly [string, Tone] {
  if (view === "accounting") return bookings[statementTransactionAccountingStatus(movement)];
  if (statementTransactionPendingReconciliation(movement)) return ["À justifier", "warning"];
  return movement.group_id ? ["Rapproché", "success"] : ["À rapprocher", "warning"];
}

/** The movements of a statement, each with its state. */
export function OperationsTable(props: {
  readonly movements: readonly BankTransactionRecord[];
  readonly view: StatementView;
}) {
  const rows = () =>
    props.movements.map((movement) => {
      const [state, tone] = stateOf(movement, props.view);
      const { id, operation_date: date, label, amount } = movement;
      return { id, date, label, amount, state, tone };
    });
  type Row = ReturnType<typeof rows>[number];
  return (
    <TolvoLocalDataTable<Row>
      rows={rows()}
      countLabel="opération"
      columns={[
        { key: "date", label: "Date", render: ({ date }) => formatDisplay(date ?? "") },
        { key: "label", label: "Libellé" },
        {
          key: "amount",
          label: "Montant",
          align: "right",
          render: ({ amount }) => formatAmount(amount),
        },
        {
          key: "state",
          label: "État",
          render: ({ state, tone }) => <TolvoTag variant={tone}>{state}</TolvoTag>,
        },
      ]}
    />
  );
}

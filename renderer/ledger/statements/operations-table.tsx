import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { formatDate } from "../../forms/document-values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { formatAmount } from "../../tables/amount";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import { operationRows } from "../records/operations";
import { statementAnnotationLockedOperationIndices } from "../records/statement";
import { OperationsDialog } from "./operations-dialog";
import "./statement-tables.css";

/** All lines that were read in a statement, and the way to correct them. */
export function OperationsTable(props: {
  readonly detail: DocumentDetail;
  readonly isEditable: boolean;
}) {
  const dialog = useDialog();
  const file = () => props.detail.source_file;
  const rows = () =>
    operationRows(file()?.extract_json?.operations).map(({ date, label, amount, sens, type }) => ({
      ...{ date, label, type },
      amount: amount !== null && sens === "DEBIT" ? -amount : amount,
    }));
  type Row = ReturnType<typeof rows>[number];
  function edit() {
    const { linked_ods, bank_transactions } = props.detail;
    const known = file();
    if (!known) return;
    const linked = [...linked_ods.parents, ...linked_ods.children];
    const locked = statementAnnotationLockedOperationIndices(bank_transactions, linked);
    dialog.show(() => <OperationsDialog file={known} locked={locked} />);
  }
  return (
    <div class="statement-table">
      <TolvoLocalDataTable<Row>
        rows={rows()}
        countLabel="ligne"
        searchPlaceholder="Rechercher dans l'annotation..."
        emptyMessage={rows().length > 0 ? "Aucun résultat" : "Aucune opération annotée"}
        toolbarRight={
          <TolvoButton size="small" disabled={!props.isEditable || !file()} onClick={edit}>
            <OutlineIcon name="pencil" />
            Éditer le tableau
          </TolvoButton>
        }
        columns={[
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
            label: "Libellé",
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
        ]}
      />
    </div>
  );
}

/*
 * Lists the operations read from a statement in a searchable table and opens the dialog that
 * corrects them. The rows are derived from the source file and keep their identity where nothing
 * changed. Corrections are fetched here by document id and handed to the dialog, so both work on
 * the same unsaved edits and the same task: the button waits until the unsaved work is ready, is
 * disabled during a save, and offers to resume when edits were left behind.
 */
import { createMemo } from "solid-js";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { formatAmount } from "../../tables/amount";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import { formatCurrencyAmount } from "../records/amounts";
import { operationRows } from "../records/operations";
import { linkedPieces, statementAnnotationLockedOperationIndices } from "../records/statement";
import { createKeptRows } from "./kept-rows";
import { OPERATIONS, useCorrections } from "./operations-desk";
import { OperationsDialog } from "./operations-dialog";
import { statementColumns, toldInStatement } from "./statement-columns";

/** Questions name a line by it. */
const numberColumn = {
  key: "__row",
  class: "statement-number",
  label: "#",
  width: 48,
  sortable: false,
  render: (row: { readonly __row: number }) => (
    <span class="tolvo-table-row-number">{row.__row}</span>
  ),
} as const;

/**
 * Only added to the table when the lines belong to more than one poste.
 */
const posteColumn = {
  key: "poste",
  class: "statement-told",
  label: "Poste",
  filter: { type: "select-auto" },
} as const;

/** The next table has the same movements in euros. */
const printedAmount = (row: { readonly amount: number | null; readonly currency: string }) =>
  row.amount !== null &&
  (formatCurrencyAmount(row.amount, row.currency) ?? formatAmount(row.amount));

/** All lines that were read in a statement, and the way to correct them. */
export function OperationsTable(props: {
  readonly detail: DocumentDetail;
  readonly isEditable: boolean;
}) {
  const dialog = useDialog();
  const file = () => props.detail.source_file;
  const rows = createKeptRows(() =>
    operationRows(file()?.extract_json?.operations).map(({ amount, sens, ...row }) => ({
      __row: row.operationIndex + 1,
      date: row.date,
      label: row.label,
      type: row.type,
      poste: row.poste,
      amount: amount !== null && sens === "DEBIT" ? -amount : amount,
      currency: row.currency,
    })),
  );
  type Row = ReturnType<typeof rows>[number];
  // Counts distinct names: when all lines share one poste, the column would repeat the same word
  // and is left out.
  const hasPostes = createMemo(() => new Set(rows().map(({ poste }) => poste)).size > 1);
  const corrections = useCorrections(props.detail.document.id);
  const { unsaved, task } = corrections;
  // Worked out from the movements and the linked pieces of the current detail, as indexes of
  // operations and not as the numbers shown in the first column.
  const locked = () =>
    statementAnnotationLockedOperationIndices(
      props.detail.bank_transactions,
      linkedPieces(props.detail),
    );
  function edit() {
    // Keeps the file of the moment of the click as a fallback. The props of the dialog are read
    // anew at each use, so the desk sees a file that was changed meanwhile; should file() become
    // undefined while the window is open, it goes on with this one.
    const known = file();
    if (!known) return;
    dialog.show(() => (
      <OperationsDialog file={file() ?? known} locked={locked()} corrections={corrections} />
    ));
  }
  return (
    <div class="statement-table">
      <TolvoLocalDataTable<Row>
        rows={rows()}
        countLabel="ligne"
        searchPlaceholder="Rechercher dans l'annotation..."
        searchText={(row) => `${toldInStatement(row)} ${row.poste}`}
        emptyMessage={rows().length > 0 ? "Aucun résultat" : "Aucune opération annotée"}
        toolbarRight={
          <TolvoButton
            size="small"
            title={props.isEditable ? undefined : "Action verrouillée"}
            disabled={!props.isEditable || !file() || !unsaved.ready() || task.running()}
            onClick={edit}
          >
            <OutlineIcon name="pencil" />
            {unsaved.has(OPERATIONS) ? "Reprendre les corrections" : "Éditer le tableau"}
          </TolvoButton>
        }
        columns={[
          numberColumn,
          ...statementColumns.map((column) =>
            column.key === "amount" ? { ...column, render: printedAmount } : column,
          ),
          ...(hasPostes() ? [posteColumn] : []),
        ]}
      />
    </div>
  );
}

/*
 * Derives one row for each bank movement of a statement and gives the rows to a data table with
 * state, counterpart and menu columns. Reconciliation groups are matched to movements by id;
 * columns, search text and menu then read the derived row, whose `group`, `waiting`, `isLocked`
 * and `isLeft` decide what can still be done. Changes are left to the dialogs and the menu, which
 * get the movement concerned. The figures and the button above the table are worked out from the
 * same movements and groups, so they follow the detail in the props.
 */
import { createEffect, Show } from "solid-js";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { leadKeysTo } from "../../kit/focusable";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { formatAmount } from "../../tables/amount";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import { PieceLink } from "../piece-link";
import { MovementDialog } from "../reconciliation/movement-dialog";
import { counterpartOf } from "../records/presentation";
import {
  hasActiveApprovedAccounting,
  isWaitingForPiece,
  linkedPieces,
  statementApprovedReversalHeaderIds,
  statementOpenTransactions,
  statementReconciliationProgress,
  statementReconciliationState,
  statementTransactionPendingReconciliation,
} from "../records/statement";
import { createKeptRows } from "./kept-rows";
import { MovementMenu } from "./movement-menu";
import { PassPhaseDialog } from "./pass-phase-dialog";
import { stateColumn, statementColumns, toldInStatement } from "./statement-columns";
import { StatementFigures } from "./statement-figures";

/** The movements of a statement with what they were for, and the ways to say it. */
export function ReconciliationTable(props: {
  readonly detail: DocumentDetail;
  /**
   * When false, the state is plain text without its tone, and the button that passes the phase is
   * gone.
   */
  readonly isEditable: boolean;
  /** The movement that one came to explain: it stands first. */
  readonly asked?: string | undefined;
}) {
  const dialog = useDialog();
  const movements = () => props.detail.bank_transactions;
  const groups = () => props.detail.reconciliation_groups;
  const linked = () => linkedPieces(props.detail);
  const rows = createKeptRows(() => {
    // Should two groups name the same movement, the later one wins, since a Map keeps the last
    // value set for a key.
    const byMovement = new Map(groups().map((group) => [group.txn_id, group]));
    const reversed = statementApprovedReversalHeaderIds(linked());
    // As 1 or 0 the match can be subtracted: the asked movement against another gives 0 - 1 = -1
    // and goes first. With nothing asked each difference is 0, and the stable sort keeps the order
    // of the detail.
    const isAsked = ({ id }: { readonly id: string }) => Number(id === props.asked);
    const asked = movements().toSorted((one, other) => isAsked(other) - isAsked(one));
    return asked.map((movement) => {
      const group = byMovement.get(movement.id);
      const [state, tone] = statementReconciliationState(movement, group);
      const { operation_date: date, label, amount, reference } = movement;
      // A group that still waits for its piece goes into `waiting` and is taken out of the row's
      // `group`. At most one of the two is set, and a set `group` on a row means that the movement
      // is settled.
      const waiting = isWaitingForPiece(group) ? group : undefined;
      // A movement that is approved on 471, the suspense account, can still be explained otherwise.
      const isLocked =
        movement.accounting_workflow_status !== "waiting_471_approved_clearable" &&
        hasActiveApprovedAccounting(movement, reversed);
      // Tests the group as it was found, before the split above: a movement whose group waits for
      // a piece isn't left.
      const isLeft = !group && statementTransactionPendingReconciliation(movement);
      // That a piece is lost is said by the state.
      const counterpart = group && tone !== "critical" ? counterpartOf(group) : undefined;
      // The counterpart's label comes first; the words for a pending bank movement appear just
      // where there is no group at all.
      const told = counterpart?.label ?? (isLeft ? "Attente bancaire" : "");
      return {
        date,
        label,
        amount,
        reference,
        state,
        tone,
        told,
        counterpart,
        movement,
        isLocked,
        waiting,
        isLeft,
        group: waiting ? undefined : group,
      };
    });
  });
  type Row = ReturnType<typeof rows>[number];
  // Shared by the state button and the row's menu, so both open the same dialog.
  const openMovement = ({ movement }: Row) =>
    dialog.show(() => (
      <MovementDialog statementId={props.detail.document.id} movement={movement} />
    ));
  const open = () => statementOpenTransactions(movements(), groups(), linked());
  // A row whose group waits for its piece has no `group` here, so it can still be marked. Once the
  // movement is settled the mark goes.
  const isAskedRow = ({ movement, group }: Row) => movement.id === props.asked && !group;
  let table: HTMLDivElement | undefined;
  // Runs again when another movement is asked for. The microtask puts the search off until the
  // current synchronous work is done, and what it reads isn't tracked. Without a marked row that
  // holds a button, `leadKeysTo` gets null or undefined.
  createEffect(() => {
    if (props.asked)
      queueMicrotask(() => leadKeysTo(table?.querySelector(".statement-asked button")));
  });
  // A plain function and no memo: each figure that reads it counts again.
  const progress = () => statementReconciliationProgress(movements(), groups());
  return (
    <div class="statement-table" ref={table}>
      <TolvoLocalDataTable<Row>
        rows={rows()}
        defaultSort="state"
        countLabel="opération"
        rowClass={(row) => (isAskedRow(row) ? "statement-asked" : undefined)}
        searchPlaceholder="Rechercher une opération..."
        emptyMessage={
          movements().length > 0 ? "Aucun résultat" : "Aucune opération bancaire sur ce relevé"
        }
        searchText={(row) => [toldInStatement(row), row.reference, row.state, row.told].join(" ")}
        summary={
          <StatementFigures
            figures={[
              ["Traitées", `${progress().reconciledTransactions}/${progress().totalTransactions}`],
              ["Montant traité", formatAmount(progress().reconciledAmount)],
            ]}
          />
        }
        toolbarRight={
          <Show when={props.isEditable && open().length > 0}>
            <TolvoButton
              size="small"
              onClick={() => dialog.show(() => <PassPhaseDialog movements={open()} />)}
            >
              <OutlineIcon name="clock" />
              Passer la phase
            </TolvoButton>
          </Show>
        }
        columns={[
          ...statementColumns,
          {
            ...stateColumn,
            // The state is a button only while the row can be explained: editable, not locked and
            // without a settled group. A locked row of an editable table keeps its coloured tag,
            // though it can't be clicked.
            render: (row) => (
              <Show
                when={props.isEditable && !row.isLocked && !row.group}
                // Where nothing can be done nothing calls for it.
                fallback={stateColumn.render(props.isEditable ? row : { state: row.state })}
              >
                <button type="button" onClick={() => openMovement(row)}>
                  {stateColumn.render(row)}
                </button>
              </Show>
            ),
          },
          {
            key: "told",
            class: "statement-told",
            label: "Contrepartie",
            filter: { type: "text" },
            // The same words are shown either way; they become a link only if the counterpart has
            // a document. A critical row has no counterpart and stays plain text.
            render: ({ counterpart, told }) => (
              <Show when={counterpart?.doc_id} fallback={told}>
                {(doc_id) => <PieceLink docId={doc_id()}>{told}</PieceLink>}
              </Show>
            ),
          },
          {
            key: "__actions",
            class: "statement-menu",
            label: "",
            align: "center",
            sortable: false,
            // The whole row is spread into the menu, so the field names of the derived row are
            // also the menu's props: renaming one there changes what the menu receives.
            render: (row) => (
              <MovementMenu
                {...row}
                isEditable={props.isEditable}
                onOpen={() => openMovement(row)}
              />
            ),
          },
        ]}
      />
    </div>
  );
}

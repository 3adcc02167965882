import { Show } from "solid-js";
import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { useDatabase } from "../../data/context";
import { createTask } from "../../forms/task";
import { tellChange } from "../../forms/tell-change";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { DropdownMenu } from "../../kit/menu/menus";
import { showToast } from "../../kit/toast/toast";
import { formatAmount } from "../../tables/amount";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import { PieceLink } from "../piece-link";
import { MovementDialog } from "../reconciliation/movement-dialog";
import { counterpartOf } from "../records/presentation";
import {
  hasActiveApprovedAccounting,
  isWaitingForPiece,
  statementApprovedReversalHeaderIds,
  statementOpenTransactions,
  statementReconciliationProgress,
  statementReconciliationState,
} from "../records/statement";
import { PassPhaseDialog } from "./pass-phase-dialog";
import { stateColumn, statementColumns } from "./statement-columns";
import { StatementFigures } from "./statement-figures";

/** The movements of a statement with what they were for, and the ways to say it. */
export function ReconciliationTable(props: {
  readonly detail: DocumentDetail;
  readonly isEditable: boolean;
}) {
  const dialog = useDialog();
  const movements = () => props.detail.bank_transactions;
  const groups = () => props.detail.reconciliation_groups;
  const linked = () => [...props.detail.linked_ods.parents, ...props.detail.linked_ods.children];
  const rows = () => {
    const byMovement = new Map(groups().map((group) => [group.txn_id, group]));
    const reversed = statementApprovedReversalHeaderIds(linked());
    return movements().map((movement) => {
      const group = byMovement.get(movement.id);
      const [state, tone] = statementReconciliationState(movement, group);
      const { operation_date: date, label, amount, reference } = movement;
      const waits = isWaitingForPiece(group);
      const isLocked = !waits && hasActiveApprovedAccounting(movement, reversed);
      // That a piece is lost is said by the state.
      const counterpart = group && tone !== "critical" ? counterpartOf(group) : undefined;
      const told = counterpart?.label ?? "";
      return {
        ...{ date, label, amount, reference, state, tone, told, counterpart },
        ...{ movement, isLocked, waits, group: waits ? undefined : group },
      };
    });
  };
  type Row = ReturnType<typeof rows>[number];
  const openMovement = ({ movement, group }: Row) =>
    dialog.show(() => (
      <MovementDialog statementId={props.detail.document.id} movement={movement} group={group} />
    ));
  const open = () => statementOpenTransactions(movements(), groups(), linked());
  const progress = () => statementReconciliationProgress(movements(), groups());
  return (
    <div class="statement-table">
      <TolvoLocalDataTable<Row>
        rows={rows()}
        defaultSort="state"
        countLabel="opération"
        searchPlaceholder="Rechercher une opération..."
        emptyMessage={
          movements().length > 0 ? "Aucun résultat" : "Aucune opération bancaire sur ce relevé"
        }
        searchText={({ date, label, reference, amount, state, told }) =>
          [date, label, reference, amount, formatAmount(amount), state, told].join(" ")
        }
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
            render: (row) => (
              <Show
                when={props.isEditable && !row.isLocked && !row.group}
                fallback={stateColumn.render(row)}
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
            render: ({ counterpart }) => (
              <Show when={counterpart?.doc_id} fallback={counterpart?.label}>
                {(doc_id) => <PieceLink docId={doc_id()}>{counterpart?.label}</PieceLink>}
              </Show>
            ),
          },
          {
            key: "__actions",
            class: "statement-menu",
            label: "",
            align: "center",
            sortable: false,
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

function MovementMenu(props: {
  readonly movement: BankTransactionRecord;
  readonly group: ReconciliationGroup | undefined;
  readonly isLocked: boolean;
  readonly waits: boolean;
  readonly isEditable: boolean;
  readonly onOpen: () => void;
}) {
  const database = useDatabase();
  const task = createTask();
  const title = () => {
    if (!props.isEditable) return "Action verrouillée";
    return props.isLocked ? "Ligne validée" : "Actions sur l'opération";
  };
  const { id: txn_id, amount } = props.movement;
  const wait = () =>
    task.start(async () => {
      const answer = await tellChange(database, async ({ callAction }) =>
        amount < 0
          ? callAction("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", {
              txn_id,
              resolution_action: "POST_TO_471",
            })
          : callAction("bank_action", "RESOLVE_UNRECONCILED_INFLOW", {
              txn_id,
              resolution_action: "MARK_PENDING",
            }),
      );
      if (answer) showToast({ variant: "success", title: "Opération mise en attente" });
    });
  const lose = () =>
    task.start(async () => {
      const reason = "Pièce perdue, déclarée depuis le relevé bancaire";
      const answer = await tellChange(database, ({ callAction }) =>
        callAction("reconciliation_action", "MARK_TXN_LOST", { txn_id, reason }),
      );
      if (answer) showToast({ variant: "success", title: "Pièce déclarée perdue" });
    });
  return (
    <DropdownMenu>
      <DropdownMenu.Trigger
        class="tolvo-canon-iconbtn"
        data-variant="ghost"
        aria-label="Actions sur l'opération"
        title={title()}
        disabled={!props.isEditable || props.isLocked || task.running()}
      >
        <OutlineIcon name="ellipsis" />
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content>
          <DropdownMenu.Item onSelect={props.onOpen}>
            {props.group ? "Gérer le rapprochement" : "Rapprocher"}
          </DropdownMenu.Item>
          <Show when={!props.group && !props.waits && amount !== 0}>
            <DropdownMenu.Item onSelect={() => void wait()}>Mettre en attente</DropdownMenu.Item>
          </Show>
          <Show when={!props.group && amount < 0}>
            <DropdownMenu.Item onSelect={() => void lose()}>
              Déclarer pièce perdue
            </DropdownMenu.Item>
          </Show>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  );
}

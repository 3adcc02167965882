/*
 * Draws the actions button of one bank movement and, from the first click on, the menu behind it.
 * What the menu offers follows from the props: the group, the waiting group, the lock and the sign
 * of the amount. Reversal, putting aside, reopening and declaring a piece lost share one task, so
 * the button is disabled while that task runs. Reopening and declaring lost go through tellChange
 * and show a toast only on a truthy answer.
 */
import { createSignal, Show } from "solid-js";
import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { useDatabase } from "../../data/context";
import { createTask } from "../../forms/task";
import { tellChange } from "../../forms/tell-change";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { DropdownMenu } from "../../kit/menu/menus";
import { showToast } from "../../kit/toast/toast";
import { createEntryReversal, REVERSE_ENTRY } from "../entry-reversal";
import { createPutAside, PUT_ASIDE } from "../put-aside";

/**
 * What can be done with a movement. Of the many menus of a table few are opened: each is made when it is.
 */
export function MovementMenu(props: {
  readonly movement: BankTransactionRecord;
  readonly group: ReconciliationGroup | undefined;
  readonly isLocked: boolean;
  /** Without its piece, on 471. */
  readonly waiting: ReconciliationGroup | undefined;
  /** A receipt that was left for later. */
  readonly isLeft: boolean;
  readonly isEditable: boolean;
  readonly onOpen: () => void;
}) {
  const database = useDatabase();
  const task = createTask();
  const title = () => {
    if (!props.isEditable) return "Action verrouillée";
    if (!props.isLocked) return "Actions sur l'opération";
    return "Ligne validée";
  };
  // Holds a value only for a locked movement whose group was booked. The menu then offers the
  // reversal in place of the item that calls onOpen.
  const booked = () => (props.isLocked ? props.group?.booked : undefined);
  const reversal = createEntryReversal(task);
  // Read once, when the component is made: these three don't follow a later change of
  // props.movement, while the conditions that read props do.
  const { id: txn_id, amount, label } = props.movement;
  const wait = createPutAside(props.movement, task);
  // A waiting group counts as put aside until its movement reaches the approved, clearable status;
  // from then on the item that reopens it is gone.
  const isPutAside = () =>
    props.isLeft ||
    (props.waiting !== undefined &&
      props.movement.accounting_workflow_status !== "waiting_471_approved_clearable");
  const reopen = () =>
    task.start(async () => {
      const reason = "Attente levée depuis le relevé bancaire";
      // Picks the way back: with a waiting group, that group is cancelled; without one, the
      // movement was a receipt left for later and is reopened by its own id.
      const group_id = props.waiting?.id;
      const answer = await tellChange(database, async ({ callAction }) =>
        group_id
          ? callAction("reconciliation_action", "CANCEL_GROUP", { group_id, reason })
          : callAction("bank_action", "RESOLVE_UNRECONCILED_INFLOW", {
              txn_id,
              resolution_action: "REOPEN",
            }),
      );
      if (answer) showToast({ variant: "success", title: "Opération à rapprocher" });
    });
  const lose = () =>
    task.start(async () => {
      const reason = "Pièce perdue, déclarée depuis le relevé bancaire";
      const answer = await tellChange(database, ({ callAction }) =>
        callAction("reconciliation_action", "MARK_TXN_LOST", { txn_id, reason }),
      );
      if (answer) showToast({ variant: "success", title: "Pièce déclarée perdue" });
    });
  // Goes to true once and never back, so the menu stays mounted after its first use. As it mounts
  // with defaultOpen, the click that makes it also opens it.
  const [isMade, make] = createSignal(false);
  const trigger = {
    icon: "ellipsis",
    "aria-label": `Actions sur l'opération ${label}`,
  } as const;
  // A locked line keeps its menu only if there is a booked entry to reverse: locked without one is
  // disabled, locked with one is not, as long as the line is editable and no task runs.
  const isDisabled = () => !props.isEditable || (props.isLocked && !booked()) || task.running();
  return (
    <Show
      when={isMade()}
      fallback={
        <TolvoIconButton
          {...trigger}
          aria-haspopup="menu"
          title={title()}
          disabled={isDisabled()}
          onClick={() => make(true)}
        />
      }
    >
      <DropdownMenu defaultOpen>
        <DropdownMenu.Trigger
          as={TolvoIconButton}
          {...trigger}
          title={title()}
          disabled={isDisabled()}
        />
        <DropdownMenu.Portal>
          <DropdownMenu.Content>
            <Show
              when={booked()}
              fallback={
                <DropdownMenu.Item onSelect={props.onOpen}>
                  {props.group ? "Gérer le rapprochement" : "Rapprocher"}
                </DropdownMenu.Item>
              }
            >
              {(entry) => (
                <DropdownMenu.Item
                  onSelect={() =>
                    reversal.ask(REVERSE_ENTRY, { ...entry(), transaction: props.movement })
                  }
                >
                  {REVERSE_ENTRY}
                </DropdownMenu.Item>
              )}
            </Show>
            <Show when={!props.group && !props.waiting && !props.isLeft && amount !== 0}>
              <DropdownMenu.Item onSelect={() => void wait()}>{PUT_ASIDE}</DropdownMenu.Item>
            </Show>
            <Show when={isPutAside()}>
              <DropdownMenu.Item onSelect={() => void reopen()}>
                Remettre à rapprocher
              </DropdownMenu.Item>
            </Show>
            <Show when={!props.group && amount < 0}>
              <DropdownMenu.Item onSelect={() => void lose()}>
                Déclarer pièce perdue
              </DropdownMenu.Item>
            </Show>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </Show>
  );
}

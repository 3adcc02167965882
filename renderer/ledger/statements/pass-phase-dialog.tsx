/*
 * Asks for an optional reason and then puts all given movements aside in up to two requests, one
 * for money that went out and one for money that came in. Both lists are filtered from props on
 * each read, so a further attempt sends what the props hold by then. The window closes when both
 * parts succeeded or no movements are left; otherwise it stays open with the typed reason.
 */
import { createSignal, Show } from "solid-js";
import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import { useDatabase } from "../../data/context";
import { createTask } from "../../forms/task";
import { refusals, tellChange } from "../../forms/tell-change";
import { counted } from "../../foundation/plural";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import { showToast } from "../../kit/toast/toast";
import "../reconciliation/settlement-form.css";

/** Leaves all open movements of a statement for later, so that its entries can be made. */
export function PassPhaseDialog(props: { readonly movements: readonly BankTransactionRecord[] }) {
  const database = useDatabase();
  const dialog = useDialog();
  const task = createTask();
  const [reason, setReason] = createSignal("");
  // Split by sign, because each side has its own action. A movement of exactly 0 is in neither
  // list and is not sent.
  const outflows = () => props.movements.filter(({ amount }) => amount < 0);
  const inflows = () => props.movements.filter(({ amount }) => amount > 0);

  /** What was left for later is open no more: a second attempt does the rest. */
  const pass = () =>
    task.start(async () => {
      // A reason of blanks only counts as none and gives way to the standard text. It is fixed
      // once, so both requests carry the same words.
      const told = { reason: reason().trim() || "Phase passée depuis le relevé bancaire" };
      // Nothing to send counts as done, so a statement with only receipts goes straight on to the
      // second request.
      const isWaiting =
        outflows().length === 0 ||
        (await tellChange(database, ({ callAction }) =>
          callAction("bank_action", "RESOLVE_SUPPORTING_DOCUMENTS", {
            items: outflows().map(({ id }) => ({
              txn_id: id,
              resolution_action: "POST_TO_471" as const,
              ...told,
            })),
          }),
        ));
      // Sent even if the first request failed: the two parts don't depend on each other, and only
      // the check below weighs them together.
      const isLeft =
        inflows().length === 0 ||
        (await tellChange(database, ({ callAction }) =>
          callAction("bank_action", "RESOLVE_UNRECONCILED_INFLOWS", {
            items: inflows().map(({ id }) => ({
              txn_id: id,
              resolution_action: "MARK_PENDING" as const,
              ...told,
            })),
          }),
        ));
      // An answer that was lost may have done its part.
      if ((!isWaiting || !isLeft) && props.movements.length > 0) return;
      // Also reached after a failed answer if no movement is left, so the refusals are emptied
      // before success is shown.
      refusals.set([]);
      showToast({ variant: "success", title: "Rapprochement passé" });
      dialog.close();
    });
  return (
    <TolvoDialog
      lang="fr"
      title="Passer le rapprochement"
      fit
      description={counted(
        props.movements.length,
        "opération non traitée",
        "opérations non traitées",
      )}
      variant="form"
      focus="dialog"
    >
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page. Submitting by
          // Enter and by the button both end up here.
          event.preventDefault();
          void pass();
        }}
      >
        <TolvoDialogBody class="settlement-form">
          <Show when={outflows().length > 0}>
            <p>
              {counted(outflows().length, "sortie")} sans pièce vers attente 471, sans récupération
              de TVA à ce stade.
            </p>
          </Show>
          <Show when={inflows().length > 0}>
            <p>
              {counted(inflows().length, "entrée mise")} en attente de revue. Les encaissements
              restent à justifier avant la clôture.
            </p>
          </Show>
          <TolvoTextInput
            aria-label="Justification"
            placeholder="Justification (optionnelle)"
            value={reason()}
            disabled={task.running()}
            onInput={({ currentTarget }) => setReason(currentTarget.value)}
          />
        </TolvoDialogBody>
        <TolvoDialogActions>
          <TolvoButton variant="ghost" disabled={task.running()} onClick={dialog.close}>
            Annuler
          </TolvoButton>
          <TolvoButton type="submit" variant="primary" disabled={task.running()}>
            {task.running() ? "Enregistrement..." : "Passer"}
          </TolvoButton>
        </TolvoDialogActions>
      </form>
    </TolvoDialog>
  );
}

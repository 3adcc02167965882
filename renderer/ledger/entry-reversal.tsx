/*
 * Asks for confirmation and then has the books reverse the entry of a payment. `ask` only opens
 * the question; its confirmation runs the private `reverse` inside the task, whose state callers
 * read through `isRunning`. A successful answer ends in a toast that carries its remarks.
 */
import { todayIso } from "../../platform/accounting/records/days";
import { remarksOf } from "../data/calls/answers";
import { useDatabase } from "../data/context";
import { createTask } from "../forms/task";
import { tellChange } from "../forms/tell-change";
import { useDialog } from "../kit/dialog/stack";
import { showToast } from "../kit/toast/toast";
import { formatAmount } from "../tables/amount";
import { ReverseQuestion } from "./reverse-question";

/**
 * Whether there is a transaction decides what the question announces: a movement to reconcile
 * again, or a piece to pay again.
 */
interface BookedPayment {
  readonly header_id: string;
  /** Entries that go with it. */
  readonly count: number;
  /** None of what was paid outside of the bank. */
  readonly transaction: { readonly label: string; readonly amount: number | null } | null;
}

export const REVERSE_ENTRY = "Contrepasser l'écriture";
export const REVERSE_PAYMENT = "Contrepasser le paiement";

/** Takes the approved entry of a payment back, once the user has confirmed it. */
export function createEntryReversal(task = createTask()) {
  // Taken while the component is set up, because a Solid context can't be relied on later in a
  // click handler.
  const database = useDatabase();
  const dialog = useDialog();
  const reverse = (header_id: string) =>
    task.start(async () => {
      // The date is read when the user confirms, so a dialog left open past midnight still
      // reverses on the current day.
      const answer = await tellChange(database, ({ callAction }) =>
        callAction("accounting_action", "REVERSE_ENTRY", { header_id, date_piece: todayIso() }),
      );
      // Without an answer there is no success to report.
      if (!answer) return;
      const title = "Écriture contre-passée";
      showToast({ variant: "success", title, description: remarksOf(answer) });
    });
  return {
    isRunning: task.running,
    ask: (title: string, { header_id, count, transaction }: BookedPayment) =>
      dialog.show(() => (
        <ReverseQuestion
          title={title}
          outcome={
            transaction
              ? `«\u00a0${transaction.label}\u00a0» (${formatAmount(transaction.amount)}\u00a0€) sera de nouveau à rapprocher.`
              : "La pièce sera de nouveau à régler."
          }
          count={count}
          onConfirm={() => void reverse(header_id)}
        />
      )),
  };
}

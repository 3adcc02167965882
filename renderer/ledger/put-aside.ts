/*
 * Puts a bank movement aside with one of two bank actions and tells the user once that worked. The
 * returned function does the work; contexts are read beforehand, at setup.
 */
import type { Movement } from "../../platform/accounting/proposals/known";
import { useDatabase } from "../data/context";
import { createTask } from "../forms/task";
import { tellChange } from "../forms/tell-change";
import { showToast } from "../kit/toast/toast";

export const PUT_ASIDE = "Mettre en attente";

/** Leaves a movement for later: what was paid until its piece comes, what came in until somebody looks into it. */
export function createPutAside(
  { id: txn_id, amount }: Pick<Movement, "id" | "amount">,
  task = createTask(),
) {
  const database = useDatabase();
  return (onDone?: () => void) =>
    task.start(async () => {
      // The sign picks the action: -120 waits for its supporting document on 471, 120 is marked as
      // a pending inflow.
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
      // No answer means no toast and no `onDone`, so callers may treat `onDone` as proof of
      // success.
      if (!answer) return;
      showToast({ variant: "success", title: "Opération mise en attente" });
      onDone?.();
    });
}

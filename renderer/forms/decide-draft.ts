import type { OpenBooks } from "../data/open-books";

/** Takes a piece that was only proposed into the books, or puts it aside. */
export function decideDraft(
  { callAction }: Pick<OpenBooks, "callAction">,
  document_id: string,
  isRejected: boolean,
) {
  const reason = isRejected
    ? "Rejet du brouillon depuis l'interface document."
    : "Confirmation du brouillon depuis l'interface document.";
  const context = { reason, blocking_ref: `document:${document_id}:draft_pending_confirmation` };
  return isRejected
    ? callAction(
        "document_action",
        "REJECT_DRAFT",
        { document_id, rejection_reason: reason },
        context,
      )
    : callAction("document_action", "CONFIRM_DRAFT", { document_id }, context);
}

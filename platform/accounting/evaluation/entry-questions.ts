/*
 * Turns the entry counts and posting error of a piece into blocking questions, which conclude in
 * evaluate-pieces.ts appends to the piece's own open ones once it is approvable.
 */
import { acknowledge, type Raised, raise } from "../pieces/blocking";
import type { EntryCounts } from "../pieces/progress";

/** What is still to decide on the entries of a piece. */
export function entryQuestions(
  { pending, rejected }: EntryCounts,
  parentUnposted: boolean,
  postingError: string | undefined,
): Raised[] {
  // This one stands alone: a posting error, rejections and pending entries stay unmentioned until
  // the parent is posted.
  if (parentUnposted) {
    return [raise("accounting_blocked", "La pièce d’origine n’est pas encore comptabilisée.")];
  }
  const questions: Raised[] = [];
  if (postingError) questions.push(raise("posting_error", postingError));
  if (rejected > 0) {
    questions.push(
      raise(
        "accounting_validation_rejected",
        "Une écriture de cette pièce a été rejetée. Corrigez la pièce pour la réécrire.",
      ),
    );
  }
  // Not exclusive with the above: 1 rejected and 2 pending raise both questions, this one counting
  // 2.
  if (pending > 0) {
    questions.push(
      raise(
        "accounting_validation_pending",
        pending > 1
          ? `${pending} écritures attendent votre validation.`
          : "L’écriture attend votre validation.",
        acknowledge,
      ),
    );
  }
  return questions;
}

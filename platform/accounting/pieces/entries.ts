/*
 * Tells how far the journal entries of a piece have got, and turns that into questions for the
 * user. The two readers query the database; `entryQuestions` touches none and works on their
 * results, so a caller has to run them first.
 */
import type { Reader } from "../core/database";
import { acknowledge, type Raised, raise } from "./blocking";
import type { EntryCounts } from "./progress";

/** Entries of a piece, for a statement those of its movements; reversed ones no longer count. */
export async function countEntries(tx: Reader, documentId: string): Promise<EntryCounts> {
  // Only an approved reversal takes an entry out of the counts: while the reversal is pending, the
  // entry it reverses still counts as approved.
  const counts = await tx.first<EntryCounts>(
    `SELECT count(*) FILTER (WHERE decision = 'PENDING')::int AS pending,
       count(*) FILTER (WHERE decision = 'APPROVED')::int AS approved,
       count(*) FILTER (WHERE decision = 'REJECTED')::int AS rejected
     FROM journal_entry_header header
     WHERE (source_doc_id = $1
            OR source_txn_id IN (SELECT id FROM bank_transaction WHERE document_id = $1))
       AND NOT EXISTS (SELECT 1 FROM journal_entry_header reversal
                       WHERE reversal.reversal_of_header_id = header.id
                         AND reversal.decision = 'APPROVED')`,
    [documentId],
  );
  // An aggregate without `GROUP BY` gives one row even where nothing matches, so the zeros merely
  // satisfy the type.
  return counts ?? { pending: 0, approved: 0, rejected: 0 };
}

/** A piece that follows from another waits for it. */
export async function isParentUnposted(tx: Reader, documentId: string): Promise<boolean> {
  // One such parent is enough. A parent in a stage not listed, such as rejected, holds nothing
  // back.
  const waiting = await tx.first(
    `SELECT 1 FROM document_link JOIN document parent ON parent.id = parent_id
     WHERE child_id = $1 AND kind IN ('CLEARING', 'ADJUSTMENT')
       AND parent.stage IN ('draft', 'pending', 'extracted', 'validated', 'qualified')`,
    [documentId],
  );
  return waiting !== undefined;
}

export function entryQuestions(
  { pending, rejected }: EntryCounts,
  parentUnposted: boolean,
  postingError: string | undefined,
): Raised[] {
  // This question stands alone: the ones on the piece's own entries are held back until its parent
  // has moved on.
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
  // Not exclusive with the rejection above: one rejected and two pending entries raise both
  // questions, the rejection first.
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

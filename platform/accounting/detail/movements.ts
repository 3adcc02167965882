/*
 * Reads the bank movements of one statement and gives each a single accounting status. One query
 * gathers, for each transaction, the decision on its journal entry, its reconciliation group and
 * the clearing document. The mapping then folds the raw flags into one status word and the
 * clearing columns into one nested object.
 */
import type { Reader } from "../core/database";
import { isInFormerBooks } from "../core/taken-over";
import { understood } from "../entries/payment-items";

/**
 * Names just the columns the mapping takes apart; the rest of the select list passes on to the
 * caller unseen by this type.
 */
interface MovementRow {
  readonly decision: string | null;
  /** On 471, the suspense account, until the entry that takes it off is approved too. */
  readonly waits: boolean;
  readonly is_taken_over: boolean;
  readonly clearing_doc_id: string | null;
  readonly clearing_doc_nature: string | null;
}

/** The movements of a statement, in its own order. */
export async function loadMovements(tx: Reader, documentId: string) {
  // A movement without a group compares null, so waits needs its coalesce to come out false.
  // unfinished_doc_id is looked up only where there is no entry: it is the first item, by item_no,
  // whose document stage is not among the understood ones.
  const rows = await tx.all<MovementRow>(
    `SELECT txn.id, txn.header_id, txn.header_id AS accounting_header_id, txn.amount, txn.label,
       txn.reference, txn.category, value_date AS operation_date, value_date, txn.extract_index,
       txn.metadata, txn.bank_account_id, ${isInFormerBooks("txn")} AS is_taken_over, header.decision, recon.id AS group_id,
       coalesce(recon.metadata->>'mode' = 'WAITING_471'
         OR header.decision = 'APPROVED' AND clearing.stage <> 'done', false) AS waits,
       clearing.id AS clearing_doc_id,
       clearing.nature AS clearing_doc_nature, CASE WHEN header.id IS NULL THEN (
         SELECT paid.id FROM reconciliation_item JOIN document paid ON paid.id = doc_id
         WHERE group_id = recon.id AND NOT paid.stage = ANY ($2) ORDER BY item_no LIMIT 1)
       END AS unfinished_doc_id
     FROM bank_transaction txn
     LEFT JOIN journal_entry_header header ON header.id = txn.header_id
     LEFT JOIN reconciliation_group recon ON recon.txn_id = txn.id
     LEFT JOIN document clearing ON clearing.id = recon.clearing_doc_id
       AND counts(clearing)
     WHERE txn.document_id = $1 ORDER BY extract_index, value_date, txn.id`,
    [documentId, [...understood]],
  );
  // Being taken over wins over whatever decision and waits say.
  return rows.map(
    ({ decision, waits, is_taken_over, clearing_doc_id, clearing_doc_nature, ...movement }) => ({
      ...movement,
      accounting_workflow_status: is_taken_over ? "taken_over" : accountingStatus(decision, waits),
      clearing_doc: clearing_doc_id && { id: clearing_doc_id, nature: clearing_doc_nature },
    }),
  );
}

/**
 * A null decision gives "unposted" even when waits is true; an unknown decision falls to the
 * default and counts as pending.
 */
function accountingStatus(decision: string | null, waits: boolean): string {
  switch (decision) {
    case null:
      return "unposted";
    case "APPROVED":
      return waits ? "waiting_471_approved_clearable" : "approved";
    case "REJECTED":
      return "rejected";
    default:
      return waits ? "waiting_471_pending_repostable" : "direct_posted_pending_approval";
  }
}

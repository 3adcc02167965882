import type { Reader } from "../core/database";

interface MovementRow {
  readonly decision: string | null;
  readonly mode: string | null;
  readonly clearing_doc_id: string | null;
  readonly clearing_doc_nature: string | null;
}

/** The movements of a statement, in its own order. */
export async function loadMovements(tx: Reader, documentId: string) {
  const rows = await tx.all<MovementRow>(
    `SELECT txn.id, txn.header_id, txn.header_id AS accounting_header_id, txn.amount, txn.label,
       txn.reference, txn.category, txn.operation_date, txn.value_date, txn.extract_index,
       txn.metadata, txn.bank_account_id, header.decision, recon.id AS group_id,
       recon.metadata->>'mode' AS mode, clearing.id AS clearing_doc_id,
       clearing.nature AS clearing_doc_nature
     FROM bank_transaction txn
     LEFT JOIN journal_entry_header header ON header.id = txn.header_id
     LEFT JOIN reconciliation_group recon ON recon.txn_id = txn.id
     LEFT JOIN document clearing ON clearing.id = recon.clearing_doc_id
     WHERE txn.document_id = $1 ORDER BY extract_index, value_date, txn.id`,
    [documentId],
  );
  return rows.map(({ decision, mode, clearing_doc_id, clearing_doc_nature, ...movement }) => ({
    ...movement,
    accounting_workflow_status: accountingStatus(decision, mode),
    clearing_doc: clearing_doc_id && { id: clearing_doc_id, nature: clearing_doc_nature },
  }));
}

function accountingStatus(decision: string | null, mode: string | null): string {
  const waiting = mode === "WAITING_471";
  switch (decision) {
    case null:
      return "unposted";
    case "APPROVED":
      return waiting ? "waiting_471_approved_clearable" : "approved";
    case "REJECTED":
      return "rejected";
    default:
      return waiting ? "waiting_471_pending_repostable" : "direct_posted_pending_approval";
  }
}

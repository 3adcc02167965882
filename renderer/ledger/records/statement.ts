import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import type { JournalEntry } from "../../../platform/accounting/records/entries";
import type { LinkedPiece } from "../../../platform/accounting/records/pieces";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { formatAmount } from "../../tables/amount";
import { amountCents } from "./amounts";

type AccountingStatus = "unposted" | "pending" | "approved" | "rejected";

const statuses: Readonly<
  Record<BankTransactionRecord["accounting_workflow_status"], AccountingStatus>
> = {
  unposted: "unposted",
  taken_over: "approved",
  direct_posted_pending_approval: "pending",
  waiting_471_pending_repostable: "pending",
  waiting_471_approved_clearable: "approved",
  approved: "approved",
  rejected: "rejected",
};

export const statementTransactionAccountingStatus = (transaction: BankTransactionRecord) =>
  statuses[transaction.accounting_workflow_status];

/** Movements of a statement by what became of their entries; a refused entry is one. */
export function statementAccountingProgress(transactions: readonly BankTransactionRecord[]) {
  const count = (status: AccountingStatus) =>
    transactions.filter((one) => statementTransactionAccountingStatus(one) === status).length;
  const total = transactions.length;
  return {
    total,
    posted: total - count("unposted"),
    approved: count("approved"),
    pending: count("pending"),
    rejected: count("rejected"),
  };
}

/** The entry of a movement; entries of a piece may be others' too. */
export const statementBankEntryForTransaction = (
  transaction: BankTransactionRecord,
  entries: readonly JournalEntry[],
) =>
  entries.find(({ header }) => header.id === transaction.header_id) ??
  entries.find(({ header }) => header.source_txn_id === transaction.id);

/** How many entries are taken back with that of a movement: its corrections, and the other side of a transfer. */
export function entriesTakenBack(
  { id }: Pick<BankTransactionRecord, "id">,
  detail: Pick<DocumentDetail, "journal_entries" | "linked_ods" | "reconciliation_groups">,
): number {
  const reversed = statementApprovedReversalHeaderIds(linkedPieces(detail));
  const own = detail.journal_entries.filter(
    ({ header }) =>
      header.source_txn_id === id && header.decision === "APPROVED" && !reversed.has(header.id),
  );
  const group = detail.reconciliation_groups.find(({ txn_id }) => txn_id === id);
  return own.length + (group?.metadata.paired_txn_id ? 1 : 0);
}

/** Pieces that a piece follows from, and those that follow from it. */
export const linkedPieces = ({ linked_ods }: Pick<DocumentDetail, "linked_ods">) => [
  ...linked_ods.parents,
  ...linked_ods.children,
];

/** Entries that an approved reversal took back. */
export const statementApprovedReversalHeaderIds = (
  linked: readonly LinkedPiece[],
): ReadonlySet<string> =>
  new Set(
    linked.flatMap(({ kind, decision, reversal_of_header_id }) =>
      kind === "REVERSAL" && decision === "APPROVED" ? (reversal_of_header_id ?? []) : [],
    ),
  );

/** Whether approved entries rest on a movement, and nobody took them back. */
export const hasActiveApprovedAccounting = (
  transaction: BankTransactionRecord,
  reversed: ReadonlySet<string>,
) =>
  statementTransactionAccountingStatus(transaction) === "approved" &&
  !reversed.has(transaction.accounting_header_id ?? "");

export function statementActiveApprovedAccountingCount(
  transactions: readonly BankTransactionRecord[],
  linked: readonly LinkedPiece[],
): number {
  const reversed = statementApprovedReversalHeaderIds(linked);
  return transactions.filter((one) => hasActiveApprovedAccounting(one, reversed)).length;
}

/** Put aside for a later look instead of being matched. */
export const statementTransactionPendingReconciliation = ({ metadata }: BankTransactionRecord) =>
  metadata.unreconciled_inflow?.status === "pending_review";

export function statementReconciliationProgress(
  transactions: readonly BankTransactionRecord[],
  groups: readonly ReconciliationGroup[],
) {
  const settled = new Set(groups.map(({ txn_id }) => txn_id));
  const reconciled = transactions.filter(
    (one) =>
      statementTransactionPendingReconciliation(one) ||
      one.accounting_workflow_status === "taken_over" ||
      one.group_id ||
      settled.has(one.id),
  );
  const cents = reconciled.reduce((sum, { amount }) => sum + Math.abs(amountCents(amount)), 0);
  return {
    totalTransactions: transactions.length,
    reconciledTransactions: reconciled.length,
    reconciledAmount: cents / 100,
  };
}

/** Lines that nobody may change, since approved entries rest on them. */
export function statementAnnotationLockedOperationIndices(
  transactions: readonly BankTransactionRecord[],
  linked: readonly LinkedPiece[],
): ReadonlySet<number> {
  const reversed = statementApprovedReversalHeaderIds(linked);
  return new Set(
    transactions
      .filter(
        (one) =>
          // A wrong date may be what puts it before the books.
          one.accounting_workflow_status !== "taken_over" &&
          hasActiveApprovedAccounting(one, reversed),
      )
      .map(({ extract_index }) => extract_index),
  );
}

/** On the suspense account until its piece comes: nothing explains it yet. */
export const isWaitingForPiece = (group: ReconciliationGroup | undefined) =>
  group?.metadata.mode === "WAITING_471";

const withoutPiece = new Set(["DIRECT", "FEE", "ROUNDING", "FX_DIFF"]);

/** What is left on 471, the suspense account: without a piece each part explains its own amount, no more. */
function leftOver({ amount }: BankTransactionRecord, { items }: ReconciliationGroup): number {
  if (items.length === 0 || !items.every(({ role }) => withoutPiece.has(role))) return 0;
  const explained = items.reduce((sum, item) => sum + amountCents(item.amount), 0);
  return (Math.abs(amountCents(amount)) - explained) / 100;
}

const takenOver = "Compris dans les soldes de départ";

/** How far a movement is explained. */
export function statementReconciliationState(
  transaction: BankTransactionRecord,
  group: ReconciliationGroup | undefined,
): readonly [text: string, tone?: "warning" | "critical"] {
  if (transaction.accounting_workflow_status === "taken_over") return [takenOver];
  if (group?.metadata.mode === "LOST_DOC" || group?.metadata.lost_document) {
    return ["Pièce perdue", "critical"];
  }
  if (isWaitingForPiece(group)) return ["En attente"];
  const left = group ? leftOver(transaction, group) : 0;
  if (left > 0) return [`Reste ${formatAmount(left)}`, "warning"];
  if (group || transaction.group_id) return ["Rapproché"];
  if (statementTransactionPendingReconciliation(transaction)) return ["En attente"];
  return ["À rapprocher", "warning"];
}

/** Movements that nobody explained yet, for those who want to go on without. */
export const statementOpenTransactions = (
  transactions: readonly BankTransactionRecord[],
  groups: readonly ReconciliationGroup[],
  linked: readonly LinkedPiece[],
): readonly BankTransactionRecord[] => {
  const settled = new Set(groups.map(({ txn_id }) => txn_id));
  const reversed = statementApprovedReversalHeaderIds(linked);
  return transactions.filter(
    (one) =>
      one.amount !== 0 &&
      !one.group_id &&
      !settled.has(one.id) &&
      !statementTransactionPendingReconciliation(one) &&
      !hasActiveApprovedAccounting(one, reversed) &&
      ["unposted", "approved"].includes(statementTransactionAccountingStatus(one)),
  );
};

const accountingStates: Readonly<
  Record<
    BankTransactionRecord["accounting_workflow_status"],
    readonly [text: string, tone?: "warning" | "critical"]
  >
> = {
  unposted: ["À générer", "warning"],
  taken_over: [takenOver],
  direct_posted_pending_approval: ["À valider", "warning"],
  waiting_471_pending_repostable: ["Attente 471", "warning"],
  waiting_471_approved_clearable: ["471 à apurer", "warning"],
  approved: ["Validée"],
  rejected: ["Rejetée", "critical"],
};

/** What became of a movement's entry, and what can be done with it. */
export function statementAccountingRow(
  transaction: BankTransactionRecord,
  entry: JournalEntry | undefined,
  linked: readonly LinkedPiece[],
) {
  const headerId = entry?.header.id ?? transaction.accounting_header_id;
  const reversal = linked.find(
    ({ kind, reversal_of_header_id, decision, stage }) =>
      kind === "REVERSAL" &&
      headerId !== null &&
      reversal_of_header_id === headerId &&
      decision !== "REJECTED" &&
      stage !== "rejected",
  );
  const status = transaction.accounting_workflow_status;
  const [state, tone] = reversal
    ? (["Contrepassée", "critical"] as const)
    : accountingStates[status];
  const kindOfAction = (): "approve" | "reverse" | undefined => {
    if (status === "direct_posted_pending_approval") return "approve";
    return entry?.header.decision === "APPROVED" ? "reverse" : undefined;
  };
  const kind = reversal ? undefined : kindOfAction();
  const action = headerId && kind ? { headerId, kind } : undefined;
  return { state, tone, reversalId: reversal?.id, action } as const;
}

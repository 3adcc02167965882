/*
 * Completes the rows of buildNavigation with what only the whole piece can tell: how far its
 * payments and entries are, whether it was rejected, and which optional rows have a reason to
 * show. pieceNavigation first measures the progress, then filters and refines the rows of each
 * group, and at last rebuilds the group from them. Statements are measured by their movements,
 * other pieces by their amounts and entries.
 */
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { isStatement } from "../../../platform/accounting/records/pieces";
import { amountCents } from "../../ledger/records/amounts";
import { documentReconciledAmount } from "../../ledger/records/presentation";
import {
  statementAccountingProgress,
  statementReconciliationProgress,
} from "../../ledger/records/statement";
import { blockingsOfLeaf } from "./blockings";
import {
  buildNavigation,
  group,
  type LeafId,
  type NavigationGroup,
  type NavigationLeaf,
  toneOf,
  worstTone,
} from "./navigation";
import type { OpenQuestion } from "./open-questions";

/** How far something is that consists of many: movements of a statement, euros of an invoice. */
export type Progress = "none" | "partial" | "complete";

/**
 * Zero is tested first, so 0 of 0 is "none" and not "complete"; more than the total counts as
 * "complete".
 */
const progressOf = (done: number, total: number): Progress => {
  if (done === 0) return "none";
  return done < total ? "partial" : "complete";
};

/** What a piece's payments cover of it. */
export function documentReconciliation({ document, reconciliation_groups }: DocumentDetail) {
  const isReversed = document.stage === "reversed";
  const expected = isReversed ? 0 : Math.abs(document.amount_eur ?? document.amount ?? 0);
  const told = documentReconciledAmount(reconciliation_groups, document.id);
  // left_to_pay wins over the sum of the groups when it is there. Without it, 120 expected and 50
  // told leave 70: reconciled is 50 and delta is -70.
  const left = document.left_to_pay ?? (isReversed ? 0 : expected - told);
  const delta = -amountCents(left) / 100;
  return { reconciled: amountCents(expected - left) / 100, expected, delta };
}

function reconciliationProgress(detail: DocumentDetail): Progress {
  const { document, bank_transactions, reconciliation_groups } = detail;
  if (isStatement(document.nature)) {
    const { reconciledTransactions, totalTransactions } = statementReconciliationProgress(
      bank_transactions,
      reconciliation_groups,
    );
    return progressOf(reconciledTransactions, totalTransactions);
  }
  if (reconciliation_groups.length === 0) return "none";
  const { reconciled, expected } = documentReconciliation(detail);
  // There are groups here, so a reconciled amount of 0 means that nothing is left to cover, as for
  // a reversed piece whose expected amount is 0. progressOf would call that "none".
  return reconciled === 0 ? "complete" : progressOf(reconciled, expected);
}

function accountingProgress({
  document,
  bank_transactions,
  journal_entries,
}: DocumentDetail): Progress {
  if (isStatement(document.nature)) {
    const { total, approved, posted } = statementAccountingProgress(bank_transactions);
    // Posted movements make it "partial" even while none is approved, where progressOf(0, total)
    // would say "none".
    return posted > 0 && approved < total ? "partial" : progressOf(approved, total);
  }
  return journal_entries.some(({ header }) => header.decision === "APPROVED") ? "complete" : "none";
}

/** Rows that a piece has only when something stands in them, or when the user asked for them. */
const optional: Readonly<Partial<Record<LeafId, (detail: DocumentDetail) => boolean>>> = {
  "annotation-tiers": ({ third_party }) => third_party !== null,
  "annotation-engagements": ({ commitments }) => commitments.length > 0,
  "qualification-immobilisation": ({ fixed_assets, sold_assets }) =>
    fixed_assets.length + sold_assets.length > 0,
};

/** The rows of a piece, with all that its movements, entries and questions say of them. */
export function pieceNavigation(
  detail: DocumentDetail,
  blockings: readonly OpenQuestion[],
  added: ReadonlySet<LeafId>,
): readonly NavigationGroup[] {
  const { document, sections, linked_ods, source_attachments } = detail;
  const linked = {
    hasPieces: linked_ods.parents.length + linked_ods.children.length > 0,
    hasAttachments: source_attachments.length > 0,
  };
  const progress: Readonly<Partial<Record<LeafId, Progress>>> = {
    "reconciliation-overview": reconciliationProgress(detail),
    "comptabilisation-entries": accountingProgress(detail),
  };
  // ?? replaces only undefined, so a row without a test in optional is shown, while a test that
  // says false leaves it to added and to the questions.
  const shown = ({ id }: NavigationLeaf) =>
    (optional[id]?.(detail) ?? true) || added.has(id) || blockingsOfLeaf(blockings, id).length > 0;

  // The tone is taken anew from the questions of this very row, since buildNavigation gave it that
  // of the whole section, which several rows may share.
  function refine(leaf: NavigationLeaf): NavigationLeaf {
    const own = blockingsOfLeaf(blockings, leaf.id);
    const tone = worstTone(own.map(toneOf));
    const far = progress[leaf.id] ?? "none";
    const isRefused =
      document.stage === "rejected" &&
      !document.counts_elsewhere &&
      leaf.id === "comptabilisation-entries";
    return {
      ...leaf,
      tone,
      ...(far !== "none" && { status: "applicable", disabled: false, hasData: true }),
      state: isRefused ? "rejected" : far === "partial" ? "partial" : undefined,
    };
  }
  // Filtering can empty a group that had rows before, hence the second check on length.
  return buildNavigation(sections, blockings, document.nature, linked)
    .map(({ id, label, children }) => group(id, label, children.filter(shown).map(refine)))
    .filter(({ children }) => children.length > 0);
}

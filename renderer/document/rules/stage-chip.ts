/*
 * Picks the label and tone of the chip that tells how far a piece has come. The first case that
 * holds wins: movements left to book or approve on a statement, then a piece counted elsewhere,
 * then its plain stage.
 */
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { stageLabels } from "../../../platform/accounting/records/labels";
import { isStatement } from "../../../platform/accounting/records/pieces";
import { documentStageLabel, documentStageVariant } from "../../forms/document-values";
import type { Tone } from "../../kit/tone";
import { statementAccountingProgress } from "../../ledger/records/statement";

/** How far a piece is. A statement is booked before each of its movements is. */
export function stageChip({
  document: { nature, stage, counts_elsewhere, left_to_pay },
  bank_transactions,
}: Pick<DocumentDetail, "bank_transactions"> & {
  readonly document: Pick<
    DocumentDetail["document"],
    "nature" | "stage" | "counts_elsewhere" | "left_to_pay"
  >;
}): { readonly label: string; readonly tone: Tone } {
  if (isStatement(nature) && (stage === "posted" || stage === "done")) {
    // Of 10 movements, 8 posted give "À comptabiliser"; 10 posted with 7 approved give "À
    // valider". Once all three counts agree, the cases below decide.
    const { total, posted, approved } = statementAccountingProgress(bank_transactions);
    if (posted < total) return { label: "À comptabiliser", tone: "warning" };
    if (approved < posted) return { label: "À valider", tone: "warning" };
  }
  // An unknown rest to pay counts as 0, so such a piece falls to the neutral chip.
  if (counts_elsewhere && (left_to_pay ?? 0) > 0) {
    return { label: stageLabels.unpaid, tone: "warning" };
  }
  if (counts_elsewhere) return { label: stageLabels.counted, tone: "neutral" };
  return { label: documentStageLabel(stage), tone: documentStageVariant(stage) };
}

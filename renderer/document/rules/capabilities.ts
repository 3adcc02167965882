import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import type { JournalEntry } from "../../../platform/accounting/records/entries";
import type { Nature } from "../../../platform/accounting/records/labels";
import type { DocumentStage, LinkedPiece } from "../../../platform/accounting/records/pieces";
import { isOfFormerBooks, isStatement } from "../../../platform/accounting/records/pieces";
import { isEnded } from "../../../platform/accounting/records/stages";
import { statementApprovedReversalHeaderIds } from "../../ledger/records/statement";
import type { LeafId } from "./navigation";

/** What decides on who may change what in a piece. */
export interface PieceFacts {
  readonly nature: Nature;
  readonly stage: DocumentStage;
  /** Approved entries hold it as a whole. */
  readonly isLocked: boolean;
  /** Some of a statement's movements stand in approved entries. */
  readonly isPartlyLocked: boolean;
  /** Written by the application itself. */
  readonly isGenerated: boolean;
  readonly origin: Origin;
  /** Its owner said that another invoice stands for it, with VAT. */
  readonly isBilledAnew: boolean;
  /** An approved entry rests on its payment. */
  readonly isPaymentLocked: boolean;
}

/** What a piece follows from: another piece or record, an entry that it takes back, or a return that was filed. */
export type Origin = "itself" | "piece" | "trips" | "equipment" | "reversed_entry" | "filed_return";

export function originOf({
  document,
  source_file,
  journal_entries,
  linked_ods,
}: Pick<DocumentDetail, "document" | "source_file" | "journal_entries" | "linked_ods">): Origin {
  const { settles, vehicle_id, mirrors, removes } = document.metadata;
  if (settles !== undefined) return "filed_return";
  if (vehicle_id !== undefined) return "trips";
  if (journal_entries.some(({ header }) => header.reversal_of_header_id)) return "reversed_entry";
  // What somebody wrote in a form has its voucher.
  const isComputed = source_file?.metadata.generated === true && !source_file.storage_url;
  const isDepreciation = source_file?.extract_json?.type_od === "amortissement";
  if (isComputed && (isDepreciation || removes !== undefined)) return "equipment";
  return isComputed || mirrors !== undefined || linked_ods.parents.length > 0 ? "piece" : "itself";
}

/** Whether a row can be edited, or else its open questions answered. */
interface LeafCapability {
  readonly editable: boolean;
  readonly resolvable: boolean;
  readonly reason?: string;
}

const APPROVED_ACCOUNTING_READ_ONLY_REASON = "Écriture validée\u00a0: utilisez la contrepassation.";

const NOT_REVERSED_AGAIN =
  "Une contrepassation ne se modifie pas\u00a0: comptabilisez de nouveau la pièce ou le mouvement d’origine.";

const annotationLeaves: readonly LeafId[] = ["annotation-document", "annotation-operations"];

const APPROVED_ACCOUNT =
  "Des écritures validées tiennent à ce compte. Un IBAN mal lu se corrige dans la fiche du compte.";

function lockedReason({ origin }: PieceFacts, leaf: LeafId): string {
  if (leaf === "annotation-banque") return APPROVED_ACCOUNT;
  return origin === "reversed_entry" ? NOT_REVERSED_AGAIN : APPROVED_ACCOUNTING_READ_ONLY_REASON;
}

/** Rows that stay open when the entries of the piece are approved. */
const neverLocked: readonly LeafId[] = ["reconciliation-overview", "ecritures-liees-list"];

export function leafCapability(facts: PieceFacts, leaf: LeafId): LeafCapability {
  const { nature, stage, isLocked, isPartlyLocked, isGenerated } = facts;
  if (leaf === "comptabilisation-entries") return { editable: false, resolvable: true };
  // Nothing pays what was put aside, nor do movements of a statement that was taken back count.
  if (
    leaf === "reconciliation-overview" &&
    (stage === "rejected" || (stage === "reversed" && isStatement(nature)))
  ) {
    return { editable: false, resolvable: false };
  }
  // Another account would take the movements away from their approved entries.
  if (
    (isLocked && !neverLocked.includes(leaf)) ||
    (isPartlyLocked && leaf === "annotation-banque")
  ) {
    return { editable: false, resolvable: false, reason: lockedReason(facts, leaf) };
  }
  if (isGenerated && annotationLeaves.includes(leaf)) {
    return { editable: false, resolvable: true, reason: generatedReason(facts) };
  }
  if (stage === "cancelled" || stage === "draft") {
    const reason = "Document verrouillé à ce stade. L’édition libre est désactivée.";
    return { editable: false, resolvable: true, reason };
  }
  return { editable: true, resolvable: true };
}

/**
 * Contracts and equipment come from pieces that count: else they would stand in the books alone. Nobody buys
 * equipment by selling.
 */
export const takesRecords = ({ stage, nature }: PieceFacts, leaf: LeafId) =>
  !isEnded(stage) && !(leaf === "qualification-immobilisation" && nature.endsWith("_CLIENT"));

const isSale = ({ nature }: PieceFacts) =>
  nature === "FACTURE_CLIENT" || nature === "ACOMPTE_CLIENT";

/** The customer of an own invoice that was taken back needs another one. */
export const isReplaceable = (facts: PieceFacts) =>
  facts.stage === "reversed" && isSale(facts) && (facts.isGenerated || facts.isBilledAnew);

/** What is written here in a form, which changes it too until its entry is approved. */
function correctionOf(facts: PieceFacts): CorrectionId | undefined {
  const { nature, stage, origin, isGenerated, isLocked } = facts;
  if (!isGenerated || isLocked) return undefined;
  if (isSale(facts)) return isEnded(stage) ? undefined : "correct_invoice";
  if (nature !== "OD") return undefined;
  if (origin === "trips") return isEnded(stage) ? undefined : "correct_trips";
  // One that was taken back is written anew in the same way.
  const isOpen = stage === "reversed" || !isEnded(stage);
  return origin === "itself" && isOpen ? "correct_entry" : undefined;
}

/** What others wrote may have been taken back by mistake: it can be booked again as it stands. */
export const isBookableAgain = ({ nature, stage, isGenerated }: PieceFacts) =>
  stage === "reversed" && !isGenerated && !isStatement(nature) && !isOfFormerBooks(nature);

function generatedReason(facts: PieceFacts): string {
  if (isReplaceable(facts)) {
    return "Cette facture est annulée et ne se modifie plus. Une autre peut la remplacer.";
  }
  const correction = correctionOf(facts);
  if (correction) return correctionReasons[correction];
  return facts.nature === "OD"
    ? entryReasons[facts.origin]
    : "Document créé par Tolvo\u00a0: demandez à l'agent de le modifier.";
}

const correctionReasons: Readonly<Record<CorrectionId, string>> = {
  correct_invoice: "Facture écrite dans Tolvo\u00a0: elle se corrige dans son formulaire.",
  correct_entry: "Écriture saisie dans Tolvo\u00a0: elle se corrige dans son formulaire.",
  correct_trips: "Calculée d’après vos trajets\u00a0: corrigez-les dans leur formulaire.",
};

const entryReasons: Readonly<Record<Origin, string>> = {
  itself: "Cette écriture ne se modifie plus.",
  trips: "Calculée d’après vos trajets\u00a0: cette écriture ne se modifie plus.",
  equipment:
    "Calculée d’après la fiche de l’immobilisation\u00a0: supprimez cette écriture, puis corrigez la fiche.",
  piece: "OD générée\u00a0: modifiez la pièce source puis relancez la régénération de l’OD.",
  reversed_entry: NOT_REVERSED_AGAIN,
  filed_return:
    "Écriture d’une déclaration déposée\u00a0: une déclaration rectificative la corrige.",
};

/** Approved entries that no approved reversal took back. */
export function activeApprovedEntries(
  entries: readonly JournalEntry[],
  linked: readonly LinkedPiece[],
): readonly JournalEntry[] {
  const reversed = statementApprovedReversalHeaderIds(linked);
  return entries.filter(({ header }) => header.decision === "APPROVED" && !reversed.has(header.id));
}

/** Entries of a piece, or movements of a statement, by what became of them. */
export interface AccountingCounts {
  readonly total: number;
  /** Approved, and not taken back since. */
  readonly active: number;
  readonly approved: number;
}

/** Opens the form in which the piece was written. */
export type CorrectionId = "correct_invoice" | "correct_entry" | "correct_trips";

export type DocumentActionId =
  | CorrectionId
  | "replace_invoice"
  | "reclassify"
  | "reverse_entry"
  | "reverse_statement"
  | "delete_document";

export interface DocumentAction {
  readonly id: DocumentActionId;
  readonly label: string;
  readonly danger?: true;
  /** Why it has to wait, and what comes first: a click leads there. */
  readonly after?: { readonly text: string; readonly leaf: LeafId };
}

export const REPLACE = "Refaire la facture";

const actions: readonly DocumentAction[] = [
  { id: "correct_invoice", label: "Modifier la facture" },
  { id: "correct_entry", label: "Modifier l’écriture" },
  { id: "correct_trips", label: "Modifier les trajets" },
  { id: "replace_invoice", label: REPLACE },
  { id: "reclassify", label: "Reclasser le document" },
  { id: "reverse_entry", label: "Contrepasser la pièce", danger: true },
  { id: "reverse_statement", label: "Contrepasser tout le relevé", danger: true },
  { id: "delete_document", label: "Supprimer le document", danger: true },
];

const afterPayment = {
  text: "Contrepassez d’abord son paiement",
  leaf: "reconciliation-overview",
} as const;

/** What the menu of a piece offers. */
export function getAvailableActions(
  facts: PieceFacts,
  { total, active, approved }: AccountingCounts,
): readonly DocumentAction[] {
  const hasMovements = isStatement(facts.nature);
  const leaf = hasMovements ? "annotation-operations" : "annotation-document";
  const isReversible = active > 0 && approved === total && facts.stage !== "rejected";
  // What an import wrote down of itself stays what it is, as long as its entries do.
  const isImport = isOfFormerBooks(facts.nature);
  const correction = correctionOf(facts);
  const offered: Readonly<Record<DocumentActionId, boolean>> = {
    correct_invoice: correction === "correct_invoice" && approved === 0,
    correct_entry: correction === "correct_entry" && active === 0,
    correct_trips: correction === "correct_trips" && approved === 0,
    replace_invoice: isReplaceable(facts),
    reclassify:
      leafCapability(facts, leaf).editable &&
      !facts.isPartlyLocked &&
      !isImport &&
      // Movements keep their reversed entries, which a paper of another kind has no place for.
      !(hasMovements && approved > 0),
    reverse_entry:
      isReversible &&
      !hasMovements &&
      facts.origin !== "filed_return" &&
      facts.origin !== "reversed_entry",
    reverse_statement: isReversible && hasMovements,
    delete_document:
      approved === 0 &&
      !isImport &&
      facts.origin !== "filed_return" &&
      facts.stage !== "cancelled" &&
      facts.stage !== "draft",
  };
  return actions
    .filter(({ id }) => offered[id])
    .map((action) =>
      action.id === "delete_document" && facts.isPaymentLocked && !hasMovements
        ? { ...action, after: afterPayment }
        : action,
    );
}

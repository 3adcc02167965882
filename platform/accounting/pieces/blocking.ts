import type {
  Blocking,
  BlockingCode,
  BlockingSection,
  ResolutionSchema,
} from "../records/blockings";

/** Where each open question of a piece belongs, and whether it may be put aside. */
const places = {
  extraction_failed: ["annotation", "hard"],
  tva_mismatch: ["annotation", "hard"],
  balance_mismatch: ["annotation", "hard"],
  orientation_undetermined: ["annotation", "hard"],
  duplicate_suspect: ["annotation", "soft"],
  bank_statement_duplicate: ["annotation", "hard"],
  period_mismatch: ["annotation", "hard"],
  desequilibre_comptable: ["annotation", "hard"],
  iban_missing: ["annotation", "hard"],
  classification_needs_review: ["annotation", "soft"],
  classification_autre: ["annotation", "hard"],
  date_future: ["annotation", "soft"],
  draft_pending_confirmation: ["annotation", "hard"],
  tiers_missing: ["tiers", "hard"],
  counterparty_ambiguous: ["tiers", "hard"],
  qualification_pending: ["qualification", "hard"],
  tva_treatment_undetermined: ["qualification", "hard"],
  advance_to_deduct: ["qualification", "hard"],
  immobilisation_pending: ["immobilisation", "hard"],
  asset_sold_pending: ["immobilisation", "hard"],
  no_match: ["reconciliation", "soft"],
  ambiguous_match: ["reconciliation", "soft"],
  partial_payment: ["reconciliation", "soft"],
  payment_method_undetermined: ["reconciliation", "soft"],
  unreconciled_inflow: ["reconciliation", "soft"],
  unreconciled_outflow: ["reconciliation", "soft"],
  supporting_document_missing: ["accounting", "soft"],
  posting_error: ["accounting", "hard"],
  accounting_blocked: ["accounting", "hard"],
  accounting_validation_rejected: ["accounting", "hard"],
  accounting_validation_pending: ["accounting", "hard"],
} as const satisfies Partial<Record<BlockingCode, readonly [BlockingSection, "hard" | "soft"]>>;

type PieceBlockingCode = keyof typeof places;

/** A blocking that the rules ask for; the moment of its creation comes when it is stored. */
export type Raised = Omit<Blocking, "created_at"> & {
  readonly code: PieceBlockingCode;
  readonly section: BlockingSection;
};

export function raise(
  code: PieceBlockingCode,
  description: string,
  more: Pick<Blocking, "details" | "resolution_schema" | "skip_consequence"> = {},
): Raised {
  const [section, kind] = places[code];
  return { code, kind, section, description, ...more };
}

export function sectionOf(code: BlockingCode): BlockingSection | undefined {
  return code in places ? places[code as PieceBlockingCode][0] : undefined;
}

interface Choice {
  readonly value: string;
  readonly label: string;
}

interface Answered {
  readonly resolution_schema: ResolutionSchema;
}

/** Answered by one of a few buttons. */
export function choices(...options: readonly Choice[]): Answered {
  return { resolution_schema: { layout: "choice", choices: options } };
}

/** Answered by a plain confirmation. */
export const acknowledge: Answered = { resolution_schema: { layout: "acknowledge" } };

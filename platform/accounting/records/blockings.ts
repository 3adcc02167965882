import type { Qualification } from "./qualification";

/** An open question on a piece or a period; it stays until the data answer it or someone skips it. */
export interface Blocking {
  readonly code: BlockingCode;
  /** Soft ones may be skipped. */
  readonly kind: "hard" | "soft";
  /** Step of the piece that it holds up; periods have none. */
  readonly section?: BlockingSection;
  readonly description: string;
  readonly message?: string;
  readonly created_at: string;
  readonly skip_consequence?: string;
  readonly resolution_type?: "acknowledgment";
  readonly details?: BlockingDetails;
  readonly resolution_schema?: ResolutionSchema;
}

/** What the question is about; one on deductibility also tells what is known of it. */
export interface BlockingDetails extends Partial<Qualification> {
  readonly display?: readonly { readonly label: string; readonly value: string }[];
  readonly context?: Readonly<Record<string, unknown>> & { readonly errors?: readonly string[] };
  /** Paths of the fields to look at. */
  readonly targets?: readonly (readonly string[])[];
  readonly expected?: unknown;
  readonly actual?: unknown;
}

/** How a person may answer. */
export interface ResolutionSchema {
  readonly variant?: "qualification_picker" | "reconciliation_builder" | "annotation_patch";
  readonly layout?: "acknowledge" | "fields" | "choice";
  readonly fields?: Readonly<Record<string, ResolutionField>>;
  readonly extra_fields?: Readonly<Record<string, ResolutionField>>;
  readonly choices?: readonly { readonly value: string; readonly label: string }[];
  /** Name of the answer that holds the choice; "action" when absent. */
  readonly choice_key?: string;
  readonly prefill?: Readonly<Record<string, unknown>>;
  readonly targets?: readonly (readonly string[])[];
}

export interface ResolutionField {
  readonly type: string;
  readonly label: string;
  readonly required?: boolean;
  readonly options?: readonly string[];
}

export type BlockingSection =
  | "annotation"
  | "tiers"
  | "commitment"
  | "qualification"
  | "immobilisation"
  | "reconciliation"
  | "accounting";

/** Short names, as the history shows them. */
export const blockingTitles = {
  extraction_failed: "Extraction à compléter",
  tva_mismatch: "Montants de TVA incohérents",
  balance_mismatch: "Soldes du relevé incohérents",
  orientation_undetermined: "Sens de la facture à préciser",
  duplicate_suspect: "Doublon possible",
  bank_statement_duplicate: "Relevé déjà importé",
  period_mismatch: "Date hors des exercices ouverts",
  desequilibre_comptable: "Écriture déséquilibrée",
  iban_missing: "Compte bancaire à préciser",
  classification_needs_review: "Nature à vérifier",
  classification_autre: "Pièce non comptable",
  date_future: "Date dans le futur",
  draft_pending_confirmation: "Brouillon à confirmer",
  tiers_missing: "Tiers manquant",
  counterparty_ambiguous: "Tiers à préciser",
  qualification_pending: "Déductibilité à préciser",
  tva_treatment_undetermined: "Traitement de TVA à préciser",
  advance_to_deduct: "Acompte à déduire",
  immobilisation_pending: "Immobilisation à enregistrer",
  asset_sold_pending: "Immobilisation vendue à préciser",
  no_match: "Aucune correspondance",
  ambiguous_match: "Plusieurs correspondances",
  partial_payment: "Paiement partiel",
  payment_method_undetermined: "Moyen de paiement à déterminer",
  unreconciled_inflow: "Encaissement à rapprocher",
  unreconciled_outflow: "Décaissement à rapprocher",
  supporting_document_missing: "Justificatif manquant",
  posting_error: "Écriture impossible",
  accounting_blocked: "Pièce d’origine non comptabilisée",
  accounting_validation_rejected: "Écriture rejetée",
  accounting_validation_pending: "Validation comptable à confirmer",
  das2_required: "Déclaration des honoraires (DAS2)",
  decloyer_required: "Déclaration des loyers",
  depot_comptes_required: "Dépôt des comptes annuels",
  revenu_dirigeant_required: "Revenus du dirigeant",
  liasse_regime_choice: "Régime de la liasse à choisir",
} as const;

export type BlockingCode = keyof typeof blockingTitles;

/** Phase of the work under which the history files a blocking. */
export function blockingPhase(section: BlockingSection | undefined) {
  switch (section) {
    case "annotation":
    case "tiers":
    case "commitment":
      return "validation";
    case "qualification":
    case "immobilisation":
      return "qualification";
    case "reconciliation":
      return "reconciliation";
    default:
      return "accounting";
  }
}

/** A blocking that was put aside, as the metadata of the piece or period keep it. */
export interface SkippedBlocking {
  readonly code: BlockingCode;
  readonly reason: string;
}

/*
 * Defines the questions that hold up a piece or a period, the forms in which a person may answer
 * them, and the fixed vocabulary of codes behind them. The table of piece questions is the source:
 * its keys become the code type, and merged with the period questions it feeds the title lookup,
 * the list of codes and the lookup by plain string. A question's section is mapped onto one of
 * four coarser phases for the history. Questions that hang on an owner's habits are also grouped
 * by the first entry of their `about` list. Nothing here changes at run time, so callers may use
 * it in any order.
 */
import type { Qualification } from "./qualification";

/** An open question on a piece or a period; it stays until the data answer it or someone skips it. */
export interface Blocking {
  /**
   * Limited to the keys of the two tables below; a code that comes from elsewhere is a plain
   * string and goes through `questionOf` instead.
   */
  readonly code: BlockingCode;
  /** Soft ones may be skipped. */
  readonly kind: "hard" | "soft";
  /** Step of the piece that it holds up; periods have none. */
  readonly section?: BlockingSection;
  readonly description: string;
  readonly message?: string;
  readonly created_at: string;
  readonly skip_consequence?: string;
  /**
   * Has a single possible value, so any other way of resolving is expressed by leaving it out.
   */
  readonly resolution_type?: "acknowledgment";
  readonly details?: BlockingDetails;
  readonly resolution_schema?: ResolutionSchema;
  /** The facts and ids that it rests on: an answer counts while these are the same. */
  readonly about?: readonly string[];
}

/** What the question is about; one on deductibility also tells what is known of it. */
export interface BlockingDetails extends Partial<Qualification> {
  /**
   * Both halves are strings, so amounts and dates have to be formatted before they are put here.
   */
  readonly display?: readonly { readonly label: string; readonly value: string }[];
  /**
   * Only `errors` has a known type; whatever else is in the context reads as unknown and must be
   * narrowed before use.
   */
  readonly context?: Readonly<Record<string, unknown>> & { readonly errors?: readonly string[] };
  /** Paths of the fields to look at. */
  readonly targets?: readonly (readonly string[])[];
  /**
   * Unknown, like `actual`, because questions compare different sorts of value: a reader has to
   * check the type of both before formatting them.
   */
  readonly expected?: unknown;
  readonly actual?: unknown;
}

/** How a person may answer. */
export interface ResolutionSchema {
  readonly variant?: "qualification_picker" | "reconciliation_builder" | "annotation_patch";
  readonly layout?: "acknowledge" | "fields" | "choice";
  /**
   * Keyed by the name of the field. The keys are plain strings, so nothing ties them to those of
   * `prefill` or `extra_fields` at compile time.
   */
  readonly fields?: Readonly<Record<string, ResolutionField>>;
  readonly extra_fields?: Readonly<Record<string, ResolutionField>>;
  /**
   * The `value` is what the answer carries and the `label` what is shown. Without a `choice_key`,
   * picking the value "keep" gives an answer whose `action` is "keep".
   */
  readonly choices?: readonly { readonly value: string; readonly label: string }[];
  /** Name of the answer that holds the choice; "action" when absent. */
  readonly choice_key?: string;
  readonly prefill?: Readonly<Record<string, unknown>>;
  /**
   * Each inner list is one path, segment by segment. Segments are strings, so a position in a list
   * is written "0", not 0.
   */
  readonly targets?: readonly (readonly string[])[];
}

export interface ResolutionField {
  /**
   * An open string rather than a union: the compiler won't notice a type that the form doesn't
   * know.
   */
  readonly type: string;
  readonly label: string;
  readonly required?: boolean;
  /**
   * Bare strings that have no label of their own, unlike `choices` and `besides`.
   */
  readonly options?: readonly string[];
  /** Of a field that names a record: what else may be chosen. */
  readonly besides?: { readonly value: string; readonly label: string };
}

/**
 * `blockingPhase` sorts these into phases. A section added here without a case there compiles and
 * is filed under "accounting".
 */
export type BlockingSection =
  | "annotation"
  | "tiers"
  | "commitment"
  | "qualification"
  | "immobilisation"
  | "reconciliation"
  | "accounting";

/**
 * The shape that each entry of the piece table is checked against; all three fields are required
 * there, while period questions have only a title.
 */
interface PieceQuestion {
  readonly title: string;
  readonly section: BlockingSection;
  /**
   * The same two values as `kind` on a blocking, but the types don't link them: a blocking carries
   * its own copy, which may be set independently of the table.
   */
  readonly kind: "hard" | "soft";
}

/**
 * The open questions of a piece: how the history calls them, where they belong, and whether they may be
 * put aside.
 */
export const pieceQuestions = {
  extraction_failed: { title: "Extraction à compléter", section: "annotation", kind: "hard" },
  tva_mismatch: { title: "Montants de TVA incohérents", section: "annotation", kind: "hard" },
  balance_mismatch: { title: "Soldes du relevé incohérents", section: "annotation", kind: "hard" },
  statement_incomplete: { title: "Relevé incomplet", section: "annotation", kind: "soft" },
  orientation_undetermined: {
    title: "Sens de la facture à préciser",
    section: "annotation",
    kind: "hard",
  },
  duplicate_suspect: { title: "Doublon possible", section: "annotation", kind: "soft" },
  number_used_twice: { title: "Numéro déjà utilisé", section: "annotation", kind: "soft" },
  bills_listed: { title: "Relevé de factures possible", section: "annotation", kind: "soft" },
  fees_withheld: { title: "Frais déjà retenus", section: "annotation", kind: "soft" },
  fuel_in_mileage: { title: "Carburant déjà compris", section: "annotation", kind: "soft" },
  list_booked: { title: "Relevé de factures comptabilisé", section: "annotation", kind: "soft" },
  bill_expected: { title: "Facture attendue", section: "annotation", kind: "soft" },
  delivery_unbilled: { title: "Livraison à facturer", section: "reconciliation", kind: "soft" },
  part_changed: { title: "Part à comptabiliser changée", section: "annotation", kind: "soft" },
  payment_counted: { title: "Règlement déjà compté", section: "annotation", kind: "soft" },
  sold_at_till: { title: "Vente déjà dans la caisse", section: "annotation", kind: "soft" },
  invoices_counted: {
    title: "Factures comprises dans les recettes",
    section: "reconciliation",
    kind: "soft",
  },
  deposits_counted: {
    title: "Acomptes compris dans les recettes",
    section: "reconciliation",
    kind: "soft",
  },
  sales_told_twice: { title: "Ventes comptées deux fois", section: "annotation", kind: "soft" },
  takings_awaited: { title: "Recettes à ajouter", section: "reconciliation", kind: "soft" },
  payout_billed: { title: "Ventes déjà comptées", section: "annotation", kind: "soft" },
  duplicate_movements: { title: "Mouvements déjà relevés", section: "annotation", kind: "soft" },
  bank_statement_duplicate: { title: "Relevé déjà importé", section: "annotation", kind: "hard" },
  period_mismatch: {
    title: "Date hors des exercices ouverts",
    section: "annotation",
    kind: "hard",
  },
  desequilibre_comptable: { title: "Écriture déséquilibrée", section: "annotation", kind: "hard" },
  iban_missing: { title: "Compte bancaire à préciser", section: "annotation", kind: "hard" },
  classification_needs_review: { title: "Nature à vérifier", section: "annotation", kind: "soft" },
  classification_autre: { title: "Pièce non comptable", section: "annotation", kind: "hard" },
  date_future: { title: "Date dans le futur", section: "annotation", kind: "soft" },
  draft_pending_confirmation: {
    title: "Brouillon à confirmer",
    section: "annotation",
    kind: "hard",
  },
  tiers_missing: { title: "Tiers manquant", section: "tiers", kind: "hard" },
  counterparty_ambiguous: { title: "Tiers à préciser", section: "tiers", kind: "hard" },
  qualification_pending: {
    title: "Déductibilité à préciser",
    section: "qualification",
    kind: "hard",
  },
  bought_before: { title: "Achat d’avant la création", section: "qualification", kind: "hard" },
  tva_treatment_undetermined: {
    title: "Traitement de TVA à préciser",
    section: "qualification",
    kind: "hard",
  },
  untaxed_takings: {
    title: "Recette sans TVA à préciser",
    section: "qualification",
    kind: "hard",
  },
  untaxed_sale: { title: "Vente sans TVA", section: "qualification", kind: "hard" },
  second_hand_cost: {
    title: "Prix d’achat des biens d’occasion",
    section: "qualification",
    kind: "hard",
  },
  advance_to_deduct: { title: "Acompte à déduire", section: "qualification", kind: "hard" },
  deposit_included: {
    title: "Total après acompte à préciser",
    section: "qualification",
    kind: "hard",
  },
  deposit_invoiced: {
    title: "Facture déduite à préciser",
    section: "qualification",
    kind: "hard",
  },
  deposit_credited: {
    title: "Avoir sur acompte à préciser",
    section: "qualification",
    kind: "hard",
  },
  immobilisation_pending: {
    title: "Immobilisation à enregistrer",
    section: "immobilisation",
    kind: "hard",
  },
  asset_outdated: { title: "Immobilisation à revoir", section: "immobilisation", kind: "hard" },
  asset_sold_pending: {
    title: "Immobilisation vendue à préciser",
    section: "immobilisation",
    kind: "hard",
  },
  asset_credited: {
    title: "Équipement rendu à préciser",
    section: "immobilisation",
    kind: "hard",
  },
  no_match: { title: "Aucune correspondance", section: "reconciliation", kind: "soft" },
  ambiguous_match: { title: "Plusieurs correspondances", section: "reconciliation", kind: "soft" },
  debits_sent_back: { title: "Prélèvements rejetés", section: "reconciliation", kind: "soft" },
  partial_payment: { title: "Paiement partiel", section: "reconciliation", kind: "soft" },
  rate_misfit: { title: "Cours à vérifier", section: "reconciliation", kind: "soft" },
  payment_method_undetermined: {
    title: "Moyen de paiement à déterminer",
    section: "reconciliation",
    kind: "soft",
  },
  unreconciled_inflow: {
    title: "Encaissement à rapprocher",
    section: "reconciliation",
    kind: "soft",
  },
  unreconciled_outflow: {
    title: "Décaissement à rapprocher",
    section: "reconciliation",
    kind: "soft",
  },
  supporting_document_missing: {
    title: "Justificatif manquant",
    section: "accounting",
    kind: "soft",
  },
  loan_interest_missing: {
    title: "Part des intérêts à préciser",
    section: "accounting",
    kind: "soft",
  },
  charge_counted_twice: {
    title: "Montant peut-être compté deux fois",
    section: "accounting",
    kind: "soft",
  },
  statements_unjoined: {
    title: "Relevés qui ne se suivent pas",
    section: "accounting",
    kind: "soft",
  },
  transfer_uneven: { title: "Virement à vérifier", section: "accounting", kind: "soft" },
  vat_penalty: { title: "Pénalité de retard à préciser", section: "accounting", kind: "soft" },
  booked_in_franchise: {
    title: "Comptabilisé en franchise de TVA",
    section: "accounting",
    kind: "hard",
  },
  taxed_in_franchise: {
    title: "Comptabilisé avec TVA malgré la franchise",
    section: "accounting",
    kind: "soft",
  },
  deposit_changed: { title: "Acompte déduit à revoir", section: "accounting", kind: "hard" },
  posting_error: { title: "Écriture impossible", section: "accounting", kind: "hard" },
  accounting_blocked: {
    title: "Pièce d’origine non comptabilisée",
    section: "accounting",
    kind: "hard",
  },
  accounting_validation_rejected: {
    title: "Écriture rejetée",
    section: "accounting",
    kind: "hard",
  },
  accounting_validation_pending: {
    title: "Validation comptable à confirmer",
    section: "accounting",
    kind: "hard",
  },
} as const satisfies Readonly<Record<string, PieceQuestion>>;

/**
 * Works because the table uses `satisfies`: annotated as a record of strings, its keys would widen
 * to `string` and any text would pass for a code. A new entry in the table extends this type by
 * itself.
 */
export type PieceBlockingCode = keyof typeof pieceQuestions;

/** Each paper of a till or a service asks what its owner's habits are: one answer is for all of them. */
export const askedOfHabits: readonly PieceBlockingCode[] = [
  "invoices_counted",
  "deposits_counted",
  "sales_told_twice",
];

/** What several papers ask alike, by whose habit it is. */
export const askedAlike = ({ code, about }: Pick<Blocking, "code" | "about">) =>
  askedOfHabits.some((one) => one === code) ? about?.[0] : undefined;

/** What is left to do for a period, as the history calls it. */
const periodQuestions = {
  das2_required: { title: "Déclaration des honoraires (DAS2)" },
  decloyer_required: { title: "Déclaration des loyers" },
  depot_comptes_required: { title: "Dépôt des comptes annuels" },
  revenu_dirigeant_required: { title: "Revenus du dirigeant" },
  liasse_regime_choice: { title: "Régime de la liasse à choisir" },
} as const;

/**
 * For the codes of periods the table knows neither section nor kind, so code that handles the
 * whole union must cope with both being undefined.
 */
export type BlockingCode = PieceBlockingCode | keyof typeof periodQuestions;

/**
 * `section` and `kind` are optional here since period questions lack them, yet `title` stays
 * required for `blockingTitle`. The two tables share no key; if they did, the period entry would
 * win, being spread last.
 */
const questions: Readonly<Record<BlockingCode, Partial<PieceQuestion> & { title: string }>> = {
  ...pieceQuestions,
  ...periodQuestions,
};
/**
 * `Object.keys` is typed as plain strings; the cast holds because the object is built from these
 * two tables alone. Piece codes come first, then those of periods, each in the order written
 * above.
 */
export const blockingCodes = Object.keys(questions) as BlockingCode[];
/**
 * Relies on the code being one of the tables': an unknown string forced into the type would throw
 * on reading `title`. `questionOf` returns undefined in that case.
 */
export const blockingTitle = (code: BlockingCode): string => questions[code].title;

/** The plan has codes of its own, of which nothing is known here. */
export const questionOf = (code: string): Partial<PieceQuestion> | undefined =>
  (questions as Readonly<Record<string, Partial<PieceQuestion>>>)[code];

/** Phase of the work under which the history files a blocking. */
export function blockingPhase(section: BlockingSection | undefined) {
  switch (section) {
    // These three share one phase: "tva_mismatch" has the section "annotation" and "tiers_missing"
    // has "tiers", and both are filed under "validation".
    case "annotation":
    case "tiers":
    case "commitment":
      return "validation";
    case "qualification":
    // Has no phase of its own: "asset_outdated" appears beside the questions on deductibility.
    case "immobilisation":
      return "qualification";
    case "reconciliation":
      return "reconciliation";
    // Takes the section "accounting" and also undefined, which is what period questions such as
    // "das2_required" pass.
    default:
      return "accounting";
  }
}

/** A blocking that was put aside, as the metadata of the piece or period keep it. */
export interface SkippedBlocking {
  /**
   * The type admits codes of hard questions too; whether one may be skipped is told by `kind`, not
   * by this record.
   */
  readonly code: BlockingCode;
  readonly reason: string;
  /**
   * Kept to be compared with the `about` of the blocking: once the facts differ, the skip no
   * longer answers the question.
   */
  readonly about?: readonly string[];
}

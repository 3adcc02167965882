/*
 * Builds the texts that tell a table which label and colour to show for each value of a column.
 * Sets whose labels live with the accounting records are first paired with colours by coloured;
 * the others are written out here. In both cases badges turns the set into text under a column's
 * name. Texts for several columns are joined by a semicolon, and everything is computed once, when
 * the module loads.
 */
import {
  commitmentTypeLabels,
  depreciationMethodLabels,
  frequencyLabels,
  natureLabels,
  stageLabels,
} from "../../../platform/accounting/records/labels";

/**
 * A closed list, so a misspelt colour doesn't compile.
 */
type Colour = "green" | "amber" | "red" | "blue" | "purple" | "gray";
/**
 * Keys are the raw values of the column. Nothing is escaped when the text is built, so neither a
 * value nor a label may contain the separators: colon, equals sign, comma and semicolon.
 */
type Badges = Readonly<Record<string, readonly [label: string, colour: Colour]>>;

/** As the tables of views read them: "column:value=label:colour,value=label:colour". */
const badges = (column: string, entries: Badges) =>
  `${column}:${Object.entries(entries)
    .map(([value, [label, colour]]) => `${value}=${label}:${colour}`)
    .join(",")}`;

/**
 * Both records share the same key type, so a value that has a label but no colour doesn't compile.
 * Entries come in the order of the labels, whatever the order of the colours. Object.entries
 * widens keys to plain strings, hence the cast.
 */
const coloured = <Value extends string>(
  labels: Readonly<Record<Value, string>>,
  colours: Readonly<Record<Value, Colour>>,
): Badges =>
  Object.fromEntries(
    Object.entries<string>(labels).map(([value, label]) => [
      value,
      [label, colours[value as Value]],
    ]),
  );

/**
 * Credit notes of both sides share amber and advances of both sides share purple; there the label
 * alone tells supplier from customer.
 */
const natures = coloured(natureLabels, {
  FACTURE_FOURNISSEUR: "blue",
  FACTURE_CLIENT: "green",
  AVOIR_FOURNISSEUR: "amber",
  AVOIR_CLIENT: "amber",
  ACOMPTE_FOURNISSEUR: "purple",
  ACOMPTE_CLIENT: "purple",
  RELEVE_BANCAIRE: "blue",
  FRAIS: "blue",
  BULLETIN_PAIE: "purple",
  AVIS_FISCAL: "amber",
  ENGAGEMENT: "blue",
  OD: "gray",
  FEC_IMPORT_MANIFEST: "gray",
  FEC_IMPORT_UPDATE: "gray",
  OPENING_BALANCES: "gray",
});
/**
 * The column's name is part of the text, so each name under which queries return the nature needs
 * its own constant. The views' files refer to these exports by name after an "@", so renaming one
 * means changing those files too. Such a name can hold only capitals and underscores.
 */
export const DOCUMENT_NATURE_BADGES = badges("nature", natures);
export const DOC_NATURE_BADGES = badges("doc_nature", natures);
export const PIECE_NATURE_BADGES = badges("piece_nature", natures);

/**
 * Colours go from gray through blue and amber to green as a document advances; red marks what was
 * rejected, reversed or cancelled.
 */
const stages = coloured(stageLabels, {
  draft: "gray",
  pending: "gray",
  extraction: "gray",
  extracted: "blue",
  qualification: "blue",
  validated: "blue",
  qualified: "amber",
  reconciliation: "amber",
  reconciled: "amber",
  accounting: "amber",
  posted: "green",
  done: "green",
  rejected: "red",
  counted: "gray",
  unpaid: "amber",
  reversed: "red",
  cancelled: "red",
});
/**
 * Two columns can hold a stage, and both read the same set.
 */
export const DOCUMENT_STAGE_BADGES = badges("stage", stages);
export const DOCUMENT_EFFECTIVE_STAGE_BADGES = badges("effective_stage", stages);

/**
 * Two columns in one text, parted by a semicolon. Keys are written out exactly as they stand, so
 * the mix of lower and upper case among the accounting states reaches the table unchanged.
 */
export const TRANSACTION_STATUS_BADGES = [
  badges("reconciliation_status", {
    reconciled: ["Rapprochée", "green"],
    unreconciled: ["À rapprocher", "amber"],
    taken_over: ["Soldes de départ", "gray"],
  }),
  badges("accounting_status", {
    posted: ["Comptabilisée", "green"],
    PENDING: ["À valider", "amber"],
    REJECTED: ["Rejetée", "red"],
    unposted: ["À comptabiliser", "red"],
    taken_over: ["Soldes de départ", "gray"],
  }),
].join(";");

/**
 * Different values may share a label and a colour: SETTLEMENT_455 and PAYMENT_455 both read "CCA"
 * in blue, so a reader can't tell them apart in the table.
 */
export const RECON_DISPLAY_BADGES = badges("recon_display", {
  PAYMENT: ["Paiement", "blue"],
  CREDIT_NOTE: ["Avoir", "amber"],
  ADVANCE: ["Acompte", "purple"],
  FEE: ["Frais", "red"],
  ROUNDING: ["Arrondi", "gray"],
  FX_DIFF: ["Change", "gray"],
  REFUND: ["Remboursement", "amber"],
  DIRECT: ["Direct", "blue"],
  WAITING_471: ["Attente 471", "amber"],
  LOST_DOC: ["Pièce perdue", "red"],
  SETTLEMENT_455: ["CCA", "blue"],
  PERSONAL_455: ["Personnel 455", "blue"],
  TXN_TO_TXN: ["Virement", "blue"],
  ENGAGEMENT: ["Engagement", "blue"],
  CASH_530: ["Caisse", "amber"],
  PAYMENT_455: ["CCA", "blue"],
  PAID_BY_INSURER: ["Assurance", "blue"],
});

/**
 * Only the word for what is unpaid depends on whose invoices are shown; a change to any other
 * state reaches all the texts made from this.
 */
const payments = (unpaid: string) =>
  badges("payment_status", {
    paid: ["Payée", "green"],
    unpaid: [unpaid, "red"],
    partial: ["Partielle", "amber"],
    returned: ["Argent rendu", "amber"],
    // Paid twice, or taken back after its payment.
    refund: ["À rembourser", "amber"],
    credit: ["À déduire", "blue"],
    // Nobody is reminded of what isn't due yet.
    not_due: ["À encaisser", "blue"],
  });
/**
 * These describe the same column, so a table takes the one that suits its rows: the value "unpaid"
 * reads "À relancer" for customers, "À payer" for suppliers and "Ouverte" where both may stand.
 */
export const PAYMENT_CLIENT_BADGES = payments("À relancer");
export const PAYMENT_SUPPLIER_BADGES = payments("À payer");
export const PAYMENT_OPEN_BADGES = payments("Ouverte");

/**
 * Red starts with the bucket of 61 to 90 days.
 */
export const DUE_BUCKET_BADGES = badges("due_bucket", {
  not_due: ["À venir", "green"],
  "1-30j": ["0-30 j", "amber"],
  "31-60j": ["31-60 j", "amber"],
  "61-90j": ["61-90 j", "red"],
  "90j+": ["90 j+", "red"],
});

export const RELANCE_PRIORITY_BADGES = badges("relance_priority", {
  none: ["Aucune", "gray"],
  watch: ["À suivre", "gray"],
  low: ["Faible", "green"],
  medium: ["Moyenne", "amber"],
  high: ["Haute", "red"],
});

/**
 * Gives "direction:CLIENT=À encaisser:green,FOURNISSEUR=À payer:blue".
 */
export const DIRECTION_BADGES = badges("direction", {
  CLIENT: ["À encaisser", "green"],
  FOURNISSEUR: ["À payer", "blue"],
});

export const CASH_SOURCE_BADGES = badges("source_origin", {
  PIECE: ["Pièce", "green"],
  PIECE_A_DECIDER: ["Pièce à décider", "amber"],
  FEC_SANS_PIECE: ["FEC sans pièce", "amber"],
  A_NOUVEAU: ["À-nouveau", "purple"],
  FEC_INTERNE: ["FEC interne", "gray"],
});

export const PERIOD_TYPE_BADGES = badges("period_type", {
  EXERCICE: ["Exercice", "purple"],
  TVA: ["TVA", "blue"],
  IS_ACOMPTE: ["Acompte IS", "amber"],
  IS_SOLDE: ["Solde IS", "amber"],
});

/**
 * The declared type is needed: without it each pair would be inferred as a plain array of strings,
 * which badges doesn't accept.
 */
const obligations: Badges = {
  PENDING: ["À préparer", "gray"],
  FILED: ["Déposée", "green"],
  LATE: ["En retard", "red"],
  EXEMPT: ["Exemptée", "gray"],
};
/**
 * Several sets here describe a column named "status" with other values, such as those of
 * commitments and assets. The name of the constant is what keeps them apart.
 */
export const FISCAL_STATUS_BADGES = badges("status", obligations);
export const OBLIGATION_STATUS_BADGES = badges("obligation_status", obligations);

export const DECLARATION_STATE_BADGES = badges("declaration_state", {
  PREPARED: ["Préparée", "gray"],
  CONFIRMED: ["Confirmée", "blue"],
  SUBMITTED: ["Soumise", "green"],
  NEEDS_REVISION: ["À réviser", "red"],
  RECTIFIED: ["Rectifiée", "amber"],
  ARCHIVED: ["Archivée", "gray"],
});

/**
 * The labels come from the records, so a type renamed there changes here as well.
 */
const commitments = coloured(commitmentTypeLabels, {
  LEASE: "blue",
  LOAN: "purple",
  GUARANTEE: "amber",
  OTHER: "gray",
});
export const COMMITMENT_TYPE_BADGES = badges("type", commitments);
export const COMMITMENT_KIND_BADGES = badges("commitment_type", commitments);

export const COMMITMENT_STATUS_BADGES = badges("status", {
  ACTIVE: ["Actif", "green"],
  COMPLETED: ["Terminé", "gray"],
  CANCELLED: ["Annulé", "red"],
});

/**
 * Paired in place, since a single column reads it.
 */
export const COMMITMENT_FREQUENCY_BADGES = badges(
  "frequency",
  coloured(frequencyLabels, {
    MONTHLY: "blue",
    QUARTERLY: "amber",
    SEMIANNUAL: "green",
    ANNUAL: "purple",
    ONE_TIME: "gray",
  }),
);

export const SCHEDULE_BUCKET_BADGES = badges("bucket", {
  overdue: ["En retard", "red"],
  "30d": ["30 jours", "amber"],
  "60d": ["60 jours", "blue"],
  "90d": ["90 jours", "blue"],
  later: ["Plus tard", "gray"],
});

/**
 * Both columns belong to the same table of assets, so one text carries the method and the state.
 */
export const ASSET_BADGES = [
  badges(
    "depreciation_method",
    coloured(depreciationMethodLabels, { LINEAR: "blue", DECLINING: "amber" }),
  ),
  badges("status", {
    ACTIVE: ["Actif", "green"],
    DISPOSED: ["Cédé", "gray"],
    FULLY_DEPRECIATED: ["Amorti", "blue"],
  }),
].join(";");

/**
 * Booleans are matched by their text, "true" or "false". The colour follows the meaning and not
 * the value: true is red for a missing document and green for an asset fully depreciated.
 */
export const BOOLEAN_HEALTH_BADGES = [
  badges("missing_source_doc", { true: ["Manquant", "red"], false: ["Présent", "green"] }),
  badges("is_fully_depreciated", { true: ["Oui", "green"], false: ["Non", "gray"] }),
].join(";");

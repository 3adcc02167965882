/** A field that a tool didn't take: where it stands in what was sent, and why. */
export interface ValidationError {
  readonly loc: readonly (string | number)[];
  readonly msg: string;
  /** What would do, where that is a short list. */
  readonly allowed?: readonly string[];
}

/** The tools say so to a window whose company was closed, mostly by another window that opened its own. */
export const noBooksOpen = "Aucune base de données n’est ouverte pour ce dossier.";

export const folderMissing = "Dossier de la société introuvable";

/** Its files are wherever it went: one that is made anew would hide that, and stand in their way. */
export const tellMissingFolder = (folder: string) =>
  `${folderMissing}\u00a0: ${folder}. Remettez-le à cette place, puis recommencez. S’il est perdu, créez un dossier vide de ce nom, puis importez une sauvegarde.`;

/** What the next invoice would say otherwise about its seller, or about where to pay. */
export interface PrintedChange {
  /** "adresse" */
  readonly what: string;
  readonly before: string | null;
  readonly after: string | null;
  /** It stands in one invoice, which nobody has seen yet. */
  readonly is_single?: boolean;
}

/** Of a `PrintedChange` that no invoice shows: the account that a statement would open. */
export const STATEMENT_ACCOUNT = "compte du relevé";
/** Invoices show it once the account that they bear today is closed. */
export const OTHER_ACCOUNT = "autre compte";

/** Of a change whose answer never came. */
export const unknownOutcome =
  "Résultat inconnu\u00a0: l'action a peut-être été exécutée. Vérifiez avant de recommencer.";

/** What a tool answers instead of doing its work. */
export interface ToolRefusal {
  readonly status: "ERROR";
  /** For people, unless a message stands beside it. */
  readonly error: string;
  readonly message?: string;
  readonly code?:
    | "not_found"
    | "bad_request"
    /** The plan names every point. */
    | "incomplete_books"
    /** The books are no longer as the caller knew them. */
    | "outdated"
    /** The answer was lost: it may have been carried out. */
    | "unknown_outcome";
  /** What else may be behind it than the points of the plan. */
  readonly advice?: string;
  /** The user is to agree to all of them first. */
  readonly printed_changes?: readonly PrintedChange[];
  /** For a query that guessed a name: all tables, or those that it names with their columns. */
  readonly tables?: readonly string[];
  /** The piece of an imported file whose data nobody has recorded yet: its reader may go on. */
  readonly unread_id?: string;
  readonly validation_errors?: readonly ValidationError[];
  readonly suggested_alternative?: string;
  /** Surely nothing was carried out: the same call may be sent again. */
  readonly retryable?: true;
}

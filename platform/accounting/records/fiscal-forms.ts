/** How people call the forms: the printed names are long. */
export interface FiscalForm {
  /** Its family, for summaries. */
  readonly group: string;
  /**
   * Tells apart forms of one family: "2571" and IS_ACOMPTE share their group, and only the first
   * shows its number here.
   */
  readonly short: string;
  /** What follows "Préparez". */
  readonly actionTarget: string;
}

/**
 * Keys are matched exactly as written: formTarget neither trims nor changes case, so "ca3" misses
 * CA3. Each actionTarget brings its own article, shortened before a vowel ("l'acompte"), because
 * it is put into a sentence as it stands. Keys that are whole numbers, such as "2065" and "3514",
 * come first and in rising order when the object is listed, wherever they are written here.
 */
export const FISCAL_FORM_DISPLAY: Readonly<Record<string, FiscalForm>> = {
  CA3: { group: "TVA", short: "TVA (CA3)", actionTarget: "la déclaration de TVA (CA3)" },
  CA12: {
    group: "TVA",
    short: "TVA annuelle (CA12)",
    actionTarget: "la déclaration annuelle de TVA (CA12)",
  },
  "3514": { group: "TVA", short: "Acompte TVA (3514)", actionTarget: "l'acompte de TVA (3514)" },
  TVA: { group: "TVA", short: "TVA", actionTarget: "la TVA" },
  LIASSE_RN: { group: "Liasse", short: "Liasse fiscale", actionTarget: "la liasse fiscale" },
  LIASSE_RSI: {
    group: "Liasse",
    short: "Liasse fiscale simplifiée",
    actionTarget: "la liasse fiscale simplifiée",
  },
  "2065": {
    group: "Liasse",
    short: "IS (2065)",
    actionTarget: "la déclaration d'impôt sur les sociétés (2065)",
  },
  "2065BIS": { group: "Liasse", short: "Annexe 2065 bis", actionTarget: "l'annexe 2065 bis" },
  "2571": {
    group: "Acompte IS",
    short: "Acompte IS (2571)",
    actionTarget: "l'acompte d'impôt sur les sociétés (2571)",
  },
  IS_ACOMPTE: {
    group: "Acompte IS",
    short: "Acompte IS",
    actionTarget: "l'acompte d'impôt sur les sociétés",
  },
  "2572": {
    group: "Solde IS",
    short: "Solde IS (2572)",
    actionTarget: "le solde d'impôt sur les sociétés (2572)",
  },
  DAS2: { group: "DAS2", short: "Honoraires (DAS2)", actionTarget: "la preuve DAS2" },
  DECLOYER: {
    group: "Loyers",
    short: "Loyers (DECLOYER)",
    actionTarget: "la déclaration des loyers (DECLOYER)",
  },
  IS_SOLDE: {
    group: "Solde IS",
    short: "Solde IS",
    actionTarget: "le solde d'impôt sur les sociétés",
  },
  DEPOT_COMPTES: {
    group: "Dépôt comptes",
    short: "Dépôt des comptes",
    actionTarget: "le dossier de dépôt des comptes",
  },
  REVENU_DIRIGEANT: {
    group: "Revenus dirigeant",
    short: "Revenus dirigeant",
    actionTarget: "la déclaration de revenus du dirigeant",
  },
  EXERCICE: { group: "Exercice", short: "Exercice", actionTarget: "l'exercice" },
};

/** What follows "Préparer": "la déclaration de TVA (CA3)". */
export function formTarget(code: string): string {
  // Counts only keys of the table itself: a plain lookup of "constructor" would find what every
  // object inherits and take it for a form.
  const form = Object.hasOwn(FISCAL_FORM_DISPLAY, code) ? FISCAL_FORM_DISPLAY[code] : undefined;
  // A code without an entry still gives a phrase: "2050" becomes "la déclaration 2050".
  return form?.actionTarget ?? `la déclaration ${code}`;
}

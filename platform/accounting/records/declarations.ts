import type { BlockingCode } from "./blockings";

export type DeclarationState =
  "PREPARED" | "SUBMITTED" | "NEEDS_REVISION" | "RECTIFIED" | "ARCHIVED";

/** Where the declaration of an obligation stands. */
export type ObligationDeclarationStatus =
  "not_due" | "exempt" | "not_computed" | "ready_to_submit" | "file_zero" | "filed";

/** Something to file for a period. */
export interface FiscalObligationRow {
  readonly form_code: string;
  readonly form_label: string;
  readonly due_date: string | null;
  readonly period_id: string | null;
  /** A late one is pending too: its filing can still be told. */
  readonly status: "PENDING" | "FILED" | "EXEMPT" | null;
  readonly declaration_status: ObligationDeclarationStatus | null;
  readonly declaration_status_label: string | null;
}

/** A declaration that was computed. */
export interface FiscalDeclarationRow {
  readonly id: string;
  readonly form_code: string;
  readonly form_label: string;
  readonly period_id: string | null;
  readonly state: DeclarationState;
  /** Of an annual return, the forms that hold data. */
  readonly visible_forms: readonly string[] | null;
  /** Above 0 to pay, below 0 to receive. */
  readonly payable: number | null;
  readonly payable_display: string | null;
  /** VAT credit that the next return takes over. */
  readonly carried: number | null;
  /** The same, less what was paid with the return that it corrects. */
  readonly left_to_pay: number | null;
  readonly line_count: number | null;
  readonly entry_count: number | null;
  readonly artifact_filename: string | null;
  readonly artifact_url: string | null;
  readonly submitted_at: string | null;
}

/** What a return can't be computed without, and only papers tell. */
export interface AmountToTell {
  readonly cell_ref: string;
  /** Of the forms that make up its return, the one that holds it. */
  readonly form_code?: string;
  readonly label: string;
  /** Yes is 1, no is 0. */
  readonly isQuestion?: true;
  /** All others are whole euros, or counts. */
  readonly unit?: "%";
}

/** What a remark on a return names, and where a click on the name leads. */
export interface Named {
  readonly name: string;
  /** The piece, or the statement of the movement. Nobody can open what an entry by hand tells alone. */
  readonly doc_id: string | null;
  readonly movement?: string;
}

/** What a return says of itself. */
export interface ReturnRemarks {
  /** To be looked at before it is filed. */
  readonly to_check: readonly string[];
  readonly named: readonly Named[];
  readonly to_tell: readonly AmountToTell[];
  /** Which of them is about the return before: where that one stands beside it, it says the same. */
  readonly before?: string | undefined;
}

export interface ToldAmount extends Pick<AmountToTell, "cell_ref" | "form_code"> {
  readonly amount: number;
}

/** The forms of an annual return, in their order, by the code that stands for them all. */
const LIASSE_GROUP_FORMS: Readonly<Record<string, readonly string[]>> = {
  LIASSE_RN: [
    ...["2050", "2051", "2052", "2053", "2054", "2054BIS", "2055", "2056", "2057"],
    ...["2058A", "2058B", "2058C"],
    ...["2059A", "2059B", "2059C", "2059D", "2059E", "2059F", "2059G"],
  ],
  LIASSE_RSI: ["2033A", "2033B", "2033C", "2033D", "2033E", "2033F", "2033G"],
};

/** The forms that a code stands for: several for an annual return, else itself. */
export function declarationFormCodesForTab(formCode: string): readonly string[] {
  const code = formCode.trim().toUpperCase();
  return Object.hasOwn(LIASSE_GROUP_FORMS, code) ? (LIASSE_GROUP_FORMS[code] ?? []) : [code];
}

export const isDeclarationFormGroup = (formCode: string) =>
  declarationFormCodesForTab(formCode).length > 1;

/** Formalities beside the tax returns, each with the question that its filing answers. */
const FORMALITY_QUESTIONS: Readonly<Record<string, BlockingCode>> = {
  DAS2: "das2_required",
  DECLOYER: "decloyer_required",
  DEPOT_COMPTES: "depot_comptes_required",
  REVENU_DIRIGEANT: "revenu_dirigeant_required",
};

export const formalityQuestion = (formCode: string): BlockingCode | undefined =>
  FORMALITY_QUESTIONS[formCode];
export const isFormality = (formCode: string) => formalityQuestion(formCode) !== undefined;
/** The formality that answers a question. */
export const formalityForm = (question: string): string | undefined =>
  Object.keys(FORMALITY_QUESTIONS).find((form) => FORMALITY_QUESTIONS[form] === question);

/** A tax on account: it follows from the last year's return, not from the books. */
export const isInstalment = (formCode: string) => formCode === "2571" || formCode === "3514";

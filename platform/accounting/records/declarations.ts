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
  readonly line_count: number | null;
  readonly entry_count: number | null;
  readonly artifact_filename: string | null;
  readonly artifact_url: string | null;
  readonly submitted_at: string | null;
}

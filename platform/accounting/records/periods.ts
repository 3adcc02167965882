export type PeriodType = "EXERCICE" | "TVA" | "IS_ACOMPTE" | "IS_SOLDE";

export type PeriodPhase =
  | "managed_externally"
  | "prerequisites_pending"
  | "in_progress"
  | "ready_to_declare"
  | "declared"
  | "ready_to_close"
  | "closed";

/** A period that a session may work on. */
export interface WorkContextRecord {
  readonly period_id: string;
  readonly label: string;
  readonly period_type: PeriodType;
  /** The exercise that holds it; for an exercise, itself. */
  readonly exercise_id: string | null;
  readonly exercise_label: string | null;
  readonly start_date: string;
  readonly end_date: string;
  /** The earliest date of what is still to file. */
  readonly due_date: string | null;
  readonly stage: "open" | "closed";
  readonly closed_at: string | null;
  readonly declarable: boolean;
  readonly closable: boolean;
  readonly phase: PeriodPhase;
}

import type { DeclarationState, FiscalDeclarationRow, FiscalObligationRow } from "./declarations";
import type { PeriodPhase } from "./periods";
import type { PlanProjection } from "./plan-projection";
import type { ActionPlan } from "./workflow-actions";

/** The state of the work on one period, or on the whole company. */
export interface WorkflowPresentation {
  readonly component: "workflow";
  /** None for the whole company. */
  readonly period_id: string | null;
  readonly inventory: WorkflowInventory;
  readonly checklist: { readonly groups: readonly unknown[] };
  readonly action_plan: ActionPlan;
  readonly plan_projection: PlanProjection | null;
  readonly period_status: PeriodStatusRecord | null;
}

export interface WorkflowInventory {
  readonly phases: readonly unknown[];
  readonly total: number;
  readonly start_date: string | null;
  readonly end_date: string | null;
  readonly transactions: readonly { readonly is_reconciled: boolean }[];
  readonly obligations: readonly FiscalObligationRow[];
  /** Oldest first: of the same form the last one counts. */
  readonly declarations: readonly FiscalDeclarationRow[];
}

export interface PeriodStatusRecord {
  /** Whether the period has not ended yet. */
  readonly is_partial: boolean;
  readonly period_state: "open" | "closed";
  readonly period_end_date: string | null;
  readonly message: string | null;
  readonly phase: PeriodPhase;
  readonly declarable: boolean;
  readonly closable: boolean;
  readonly closure_blocking_codes: readonly string[];
  readonly declarations: readonly {
    readonly declaration_id: string;
    readonly form_code: string;
    readonly state: DeclarationState;
    readonly submitted_at: string | null;
    readonly source_file_id: string | null;
  }[];
}

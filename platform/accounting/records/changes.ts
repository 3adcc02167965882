import type { BlockingCode } from "./blockings";
import type { PeriodPhase } from "./periods";

/** The last entry in the history of the books' rows. */
export const lastChangeSql = "SELECT coalesce(max(id), 0)::int AS id FROM audit_change";

/** What a change answers beside fields of its own, so that people can follow it and take it back. */
export interface ChangeAnswer {
  readonly effects: EffectsSummary;
  readonly presentation: {
    readonly label: string;
    readonly _correlation_id: string;
    /** It wrote or reversed approved entries: nothing takes it back. */
    readonly _is_final?: true;
    readonly _workflow_effects: readonly PeriodEffects[];
    readonly _tolvo_activity: readonly Activity[];
    readonly _db_mutations: readonly TableMutations[];
  };
}

/** Of the pieces that one answer settled: how many wait for their approval, and how many ask something else first. */
export interface LeftToDo {
  readonly to_approve: number;
  readonly to_answer: number;
}

export interface BlockingReference {
  readonly entity_type: "document" | "period";
  readonly entity_id: string;
  readonly code: BlockingCode;
}

/** What a change did to the state of the work, told for its main period. */
export interface EffectsSummary {
  readonly scope: "period" | "global";
  readonly period_id: string | null;
  /** Open blockings that are left. */
  readonly remaining: number;
  readonly messages: readonly string[];
  readonly resolved_blockings: readonly BlockingReference[];
  /** Empty when no period was touched. */
  readonly transitions: Partial<PeriodTransitions>;
  /** Filed returns whose figures are no longer those of the books. */
  readonly returns_to_correct?: readonly ReturnToCorrect[];
}

export interface ReturnToCorrect {
  readonly period_id: string;
  readonly form_code: string;
  /** Of its period. */
  readonly label: string;
}

/** The same for each period. */
export interface PeriodEffects {
  /** None for what lies in no period. */
  readonly period_id: string | null;
  readonly messages: readonly string[];
  readonly resolved_blockings: readonly BlockingReference[];
  readonly added_blockings: readonly BlockingReference[];
  readonly stage_before: "open" | "closed" | null;
  readonly stage_after: "open" | "closed" | null;
  readonly transitions: PeriodTransitions;
}

export interface PeriodTransitions {
  readonly phase_before: PeriodPhase | null;
  readonly phase_after: PeriodPhase | null;
  readonly declarable_changed: boolean;
  readonly closable_changed: boolean;
  readonly submitted: boolean;
  readonly final_entry_generated: boolean;
  readonly period_finalized: boolean;
  /** Forms whose return changed its state. */
  readonly declaration_states_changed: readonly string[];
}

export type ActivityDomain =
  | "banque"
  | "rapprochement"
  | "documents"
  | "tiers"
  | "comptabilite"
  | "fiscal"
  | "workflow"
  | "engagements"
  | "declarations";

/** What was done, in one area of the work. */
export interface Activity {
  readonly domain: ActivityDomain;
  readonly label: string;
  readonly items: readonly ActivityItem[];
}

export interface ActivityItem {
  /** Tool, action and record, joined by colons. */
  readonly key: string;
  readonly label: string;
  readonly detail?: string;
  readonly status?: "ok" | "warning" | "blocked" | "error";
  /** Where the record opens: "document://…" or "declaration://…". */
  readonly target?: string;
  readonly mandate?: {
    readonly reason: string;
    readonly basisKind: string;
    readonly basisRef?: string;
  };
}

/** Row changes of one table. */
export interface TableMutations {
  readonly table: string;
  readonly inserts: number;
  readonly updates: number;
  readonly deletes: number;
  /** Left out when there are many. */
  readonly changes?: readonly RowMutation[];
}

type Row = Readonly<Record<string, unknown>>;

export interface RowMutation {
  readonly type: "insert" | "update" | "delete";
  readonly data: Row;
  /** Of an update. */
  readonly before?: Row;
}

import type { ProjectionStage } from "./workflow-actions";

/** The work ahead, seen by subject and by period. */
export interface PlanProjection {
  readonly next: readonly NextEntry[];
  /** How many subjects come after those. */
  readonly more_subjects: number;
  readonly lanes: readonly ProjectionLane[];
  readonly blocked: readonly ProjectionSubject[];
  readonly watch: readonly ProjectionSubject[];
  readonly company: readonly ProjectionSubject[];
  readonly counts: {
    readonly subjects: number;
    readonly subjects_actionable: number;
    readonly subjects_blocked: number;
    readonly subjects_watch: number;
    readonly lanes: number;
    readonly overdue_lanes: number;
  };
}

export interface ProjectionSubject {
  readonly title: string;
  readonly subject_key: string;
}

/** A subject to turn to next. */
export interface NextEntry extends ProjectionSubject {
  /** The lower one comes first. */
  readonly rank: number;
  /** Empty for any period. */
  readonly period_ids: readonly string[];
  readonly blocking: boolean;
  readonly because: readonly string[];
  readonly unlocks: readonly string[];
  readonly deadline: string | null;
  readonly deadline_label: string;
  readonly overdue: boolean;
}

/** One period on its way through the stages; a missing stage has nothing to do. */
export interface ProjectionLane {
  readonly period_id: string;
  readonly label: string;
  readonly status: "open" | "closed" | "closed_degraded";
  readonly deadline: string | null;
  readonly deadline_label: string;
  readonly overdue: boolean;
  readonly trustworthy: boolean;
  readonly notes: readonly string[];
  readonly stages: Readonly<Partial<Record<ProjectionStage, PipelineStageCell>>>;
}

export interface PipelineStageCell {
  readonly state: "done" | "actionable" | "blocked" | "info" | "none";
  readonly count: number;
  /** Whether it holds up the declaration. */
  readonly blocking: boolean;
}

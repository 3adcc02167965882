/*
 * Turns the answer of `workflow_status` into a `WorkflowSnapshot` with all its fields set,
 * whatever the tool left out, and tells from what is known whether pages must load or show that
 * they wait. `parseWorkflowPresentationData` is the way in: it throws on a failed answer, then
 * hands each part to its own parser. Plain records that are missing become empty ones, while the
 * projection and the period status become null. The three functions at the end work on the result
 * or on plain flags and change nothing.
 */
import type {
  NextEntry,
  PlanProjection,
  ProjectionLane,
  ProjectionSubject,
} from "../../../platform/accounting/records/plan-projection";
import {
  type Fields,
  isRecord,
  listOf,
  numberOf,
  recordOf,
  textOf,
  textOrNull,
} from "../../foundation/values";
import { answerOrThrow, type McpToolResult } from "../calls/answers";

/** Names the whole company wherever a period id may stand. */
export const GLOBAL_WORKFLOW_ID = "__global__";

/** What pages know of the work on one period, or on the whole company. */
export interface WorkflowSnapshot {
  readonly checklist: Fields;
  readonly inventory: Fields;
  /** As the tool sent it: `parseActionPlan` reads it. */
  readonly actionPlan: Fields;
  readonly planProjection: PlanProjection | null;
  readonly periodStatus: PeriodStatus | null;
}

export interface PeriodStatus {
  readonly isPartial: boolean;
  readonly periodState: string;
  readonly periodEndDate: string | null;
  readonly message: string | null;
  readonly phase: string | null;
  readonly declarable: boolean;
  readonly closable: boolean;
  readonly closureBlockingCodes: readonly string[];
  readonly declarations: readonly PeriodDeclaration[];
}

interface PeriodDeclaration {
  readonly declarationId: string | null;
  readonly formCode: string;
  readonly state: string | null;
  readonly submittedAt: string | null;
  readonly sourceFileId: string | null;
}

export const emptyWorkflowSnapshot: WorkflowSnapshot = {
  checklist: {},
  inventory: {},
  actionPlan: {},
  planProjection: null,
  periodStatus: null,
};

const toDeclaration = (row: Fields): PeriodDeclaration => ({
  declarationId: textOrNull(row.declaration_id),
  formCode: textOf(row.form_code),
  state: textOrNull(row.state),
  submittedAt: textOrNull(row.submitted_at),
  sourceFileId: textOrNull(row.source_file_id),
});

/**
 * Null means that no status was sent. A record without fields still makes a status: an open
 * period, neither declarable nor closable, with no codes and no declarations.
 */
function parsePeriodStatus(raw: unknown): PeriodStatus | null {
  if (!isRecord(raw)) return null;
  // Codes are made strings before the empty ones are dropped. Entries of `declarations` that
  // aren't records go before `toDeclaration` runs, since it reads fields of its row.
  return {
    isPartial: Boolean(raw.is_partial),
    periodState: textOf(raw.period_state, "open"),
    periodEndDate: textOrNull(raw.period_end_date),
    message: textOrNull(raw.message),
    phase: textOrNull(raw.phase),
    declarable: Boolean(raw.declarable),
    closable: Boolean(raw.closable),
    closureBlockingCodes: listOf(raw.closure_blocking_codes).map(String).filter(Boolean),
    declarations: listOf(raw.declarations).filter(isRecord).map(toDeclaration),
  };
}

/**
 * `next` and `lanes` must both be arrays, or there is no projection at all; the other lists and
 * the counts may be missing. The type arguments of `listOf` are gone at run time, so no entry is
 * checked against its type.
 */
export function parsePlanProjection(raw: unknown): PlanProjection | null {
  if (!isRecord(raw) || !Array.isArray(raw.next) || !Array.isArray(raw.lanes)) return null;
  // Missing counts read as an empty record, so that each number below falls back to 0.
  const counts = recordOf(raw.counts);
  return {
    next: listOf<NextEntry>(raw.next),
    more_subjects: numberOf(raw.more_subjects),
    lanes: listOf<ProjectionLane>(raw.lanes),
    blocked: listOf<ProjectionSubject>(raw.blocked),
    watch: listOf<ProjectionSubject>(raw.watch),
    company: listOf<ProjectionSubject>(raw.company),
    counts: {
      subjects: numberOf(counts.subjects),
      subjects_actionable: numberOf(counts.subjects_actionable),
      subjects_blocked: numberOf(counts.subjects_blocked),
      subjects_watch: numberOf(counts.subjects_watch),
      lanes: numberOf(counts.lanes),
      overdue_lanes: numberOf(counts.overdue_lanes),
    },
  };
}

/** The snapshot that `workflow_status` answered; fails with the tool's reason for having none. */
export function parseWorkflowPresentationData(
  answer: McpToolResult<{ readonly presentation?: unknown }>,
): WorkflowSnapshot {
  // A refusal throws here with the tool's own message; the next check is for an answer that passed
  // and yet has no presentation.
  const { presentation } = answerOrThrow(answer);
  if (!isRecord(presentation)) throw new Error("workflow_status must include presentation");
  return {
    checklist: recordOf(presentation.checklist),
    inventory: recordOf(presentation.inventory),
    actionPlan: recordOf(presentation.action_plan),
    planProjection: parsePlanProjection(presentation.plan_projection),
    periodStatus: parsePeriodStatus(presentation.period_status),
  };
}

const hasFields = (value: unknown) => isRecord(value) && Object.keys(value).length > 0;

/**
 * `planProjection` doesn't count: a snapshot that has it alone is held to be none. A period status
 * counts even if it is all defaults, whereas one of the three records must have a key.
 */
export function hasTolvoWorkflowSnapshot(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const { periodStatus, inventory, checklist, actionPlan } = value;
  return Boolean(periodStatus) || [inventory, checklist, actionPlan].some(hasFields);
}

export function shouldLoadTolvoWorkflowForActiveTab(input: {
  readonly activeDiff: string | null | undefined;
  readonly restoring: boolean;
  readonly hasWorkflowSnapshot: boolean;
}): boolean {
  const { activeDiff, restoring, hasWorkflowSnapshot } = input;
  return activeDiff === "__workflow__" && !restoring && !hasWorkflowSnapshot;
}

/**
 * A plan already on screen stays there during a new read. Without one, pages wait while a query
 * runs, and also before the first has settled if no snapshot is at hand. A failed read settles
 * too, so the wait ends even when it brought nothing.
 */
export function shouldShowTolvoWorkflowLoading(input: {
  readonly hasRenderedActionPlan: boolean;
  readonly queryLoading: boolean;
  /** Whether a read has succeeded or failed. */
  readonly querySettled: boolean;
  readonly hasWorkflowSnapshot: boolean;
}): boolean {
  if (input.hasRenderedActionPlan) return false;
  return input.queryLoading || (!input.querySettled && !input.hasWorkflowSnapshot);
}

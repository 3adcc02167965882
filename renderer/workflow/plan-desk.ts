import { type Accessor, createMemo } from "solid-js";
import type {
  ActionPlan,
  WorkflowAction,
} from "../../platform/accounting/records/workflow-actions";
import type { WorkContextOption } from "../data/work-context/options";
import { buildWorkflowActionMap } from "../data/workflow/action-plan";
import type { ResolvedKey } from "../data/workflow/resolved-store";
import type { EntryApproval } from "./approve-entries";

/** Whether an action has just come into the plan, or is about to leave it. */
export type Motion = "entering" | "exiting" | undefined;

interface PlanDeskInput {
  readonly plan: Accessor<ActionPlan | null>;
  readonly periods: Accessor<readonly WorkContextOption[]>;
  readonly motionOf: (action: WorkflowAction) => Motion;
  readonly highlighted: Accessor<ResolvedKey | null>;
  readonly approval: EntryApproval;
  readonly ask: (prompt: string, periodId: string | null) => void;
}

/** What all lists of a plan share. */
export function createPlanDesk(input: PlanDeskInput) {
  const actions = createMemo(() => buildWorkflowActionMap(input.plan()));
  return { ...input, actions };
}

export type PlanDesk = ReturnType<typeof createPlanDesk>;

/** Whether an action is about the point that was just settled. */
export function isAbout({ caused_by, key }: WorkflowAction, point: ResolvedKey | null): boolean {
  if (!point) return false;
  const { code, entityId } = point;
  return caused_by.some(
    (issue) =>
      issue.code === code &&
      (!entityId || issue.entity_ids.includes(entityId) || key?.scope_id === entityId),
  );
}

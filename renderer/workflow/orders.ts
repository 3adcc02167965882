import {
  PROJECTION_STAGES,
  type WorkflowAction,
} from "../../platform/accounting/records/workflow-actions";
import type { WorkContextOption } from "../data/work-context/options";
import { getWorkflowActionDueDate } from "../data/workflow/actions";
import { getWorkflowActionDeadlineBadge } from "../data/workflow/deadlines";

type Actions = readonly WorkflowAction[];

const weights = ["score", "urgency", "workflow_weight", "actionability", "materiality"] as const;

/** What presses most comes first. */
export function compareWorkflowUrgency(left: WorkflowAction, right: WorkflowAction): number {
  const weight = weights.find((name) => left.priority[name] !== right.priority[name]);
  return weight
    ? right.priority[weight] - left.priority[weight]
    : left.title.localeCompare(right.title);
}

/** Whether its day has passed; what is only watched has none. */
export const isLate = (action: WorkflowAction, periods: readonly WorkContextOption[]) =>
  !action.carry_forward &&
  getWorkflowActionDeadlineBadge(getWorkflowActionDueDate(action, periods))?.variant === "critical";

/** In the order of the work on a period; of one stage what waits for others comes last. */
export const sortByChain = (actions: Actions): WorkflowAction[] =>
  actions.toSorted(
    (left, right) =>
      PROJECTION_STAGES.indexOf(left.stage) - PROJECTION_STAGES.indexOf(right.stage) ||
      left.blocked_by.length - right.blocked_by.length ||
      left.title.localeCompare(right.title),
  );

/** Days as ISO texts, the missing ones last. */
export const compareNullableDate = (left: string | null, right: string | null): number =>
  (left ?? "~") < (right ?? "~") ? -1 : Number(left !== right);

export const sortWatchSubjectActions = (
  actions: Actions,
  options: readonly WorkContextOption[],
): WorkflowAction[] =>
  actions.toSorted(
    (left, right) =>
      compareNullableDate(
        getWorkflowActionDueDate(left, options),
        getWorkflowActionDueDate(right, options),
      ) || compareWorkflowUrgency(left, right),
  );

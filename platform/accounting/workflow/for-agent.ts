import type { WorkflowPresentation } from "../records/workflow";
import type { ActionPlan, WorkflowAction } from "../records/workflow-actions";

/** A model reads every word: a few cases of each kind tell it enough, and views have the rest. */
const mostCases = 5;

export function forAgent(snapshot: WorkflowPresentation): WorkflowPresentation {
  const { action_plan: plan, inventory } = snapshot;
  const short = (actions: readonly WorkflowAction[]) => actions.map(shortened);
  const action_plan: ActionPlan = {
    ...plan,
    quick_actions: short(plan.quick_actions),
    soon: short(plan.soon),
    later: short(plan.later),
    watch: short(plan.watch),
    blocked: short(plan.blocked),
  };
  return {
    ...snapshot,
    action_plan,
    inventory: {
      ...inventory,
      transactions: [],
      obligations: inventory.obligations.filter(({ status }) => status === "PENDING"),
    },
  };
}

function shortened(action: WorkflowAction): WorkflowAction {
  return {
    ...action,
    caused_by: action.caused_by.map(({ code, entity_ids, examples = [] }) => ({
      code,
      entity_ids: entity_ids.slice(0, mostCases),
      examples: examples.slice(0, mostCases).map(({ text, entity_type, entity_id, view_name }) => ({
        text,
        ...(entity_type && { entity_type }),
        ...(entity_id && { entity_id }),
        ...(view_name && { view_name }),
      })),
    })),
  };
}

import type {
  ActionPlan,
  WorkflowAction,
} from "../../../platform/accounting/records/workflow-actions";
import { isRecord, listOf, numberOf, recordOf } from "../../foundation/values";

const buckets = ["quick_actions", "soon", "later", "watch", "blocked"] as const;

/** What the agent is asked in the user's name; the tool's own words to it stay out of sight. */
function publicWorkflowActionPrompt({ title, summary, business_scope }: WorkflowAction): string {
  const period = business_scope?.label;
  const isPlaced = !period || `${title} ${summary}`.toLowerCase().includes(period.toLowerCase());
  const action = `l'action « ${title?.trim() || "cette action"} »`;
  return `Aidez-moi avec ${action}${isPlaced ? "" : ` pour ${period}`}. ${summary?.trim() ?? ""}`.trim();
}

function sanitizeWorkflowAction(action: WorkflowAction): WorkflowAction {
  if (action.execution?.kind !== "prompt_agent") return action;
  const prompt = publicWorkflowActionPrompt(action);
  return { ...action, execution: { ...action.execution, prompt } };
}

/** The plan of a snapshot as screens read it, or null when there is none. */
export function parseActionPlan(raw: unknown): ActionPlan | null {
  if (!isRecord(raw) || !Array.isArray(raw.quick_actions)) return null;
  const actions = (bucket: (typeof buckets)[number]) =>
    listOf<WorkflowAction>(raw[bucket]).map(sanitizeWorkflowAction);
  const summary = recordOf(raw.diagnostics_summary);
  return {
    quick_actions: actions("quick_actions"),
    soon: actions("soon"),
    later: actions("later"),
    watch: actions("watch"),
    blocked: actions("blocked"),
    diagnostics_summary: {
      total_issues: numberOf(summary.total_issues),
      hard: numberOf(summary.hard),
      soft: numberOf(summary.soft),
      missing_capabilities: listOf(summary.missing_capabilities).map(String),
    },
  };
}

/** Every action of the plan, the most pressing bucket first. */
export const flattenWorkflowActions = (plan: ActionPlan | null | undefined): WorkflowAction[] =>
  plan ? buckets.flatMap((bucket) => plan[bucket]) : [];

export const buildWorkflowActionMap = (plan: ActionPlan | null | undefined) =>
  new Map(flattenWorkflowActions(plan).map((action) => [action.id, action]));

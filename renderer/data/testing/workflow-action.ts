/*
 * Builds complete workflow records from neutral defaults, so that a test names only the fields it
 * checks. The fields given are spread last and replace whole properties: a `priority` or
 * `business_scope` must bring all of its parts, as nothing is merged below the first level.
 */
import type {
  ActionPlan,
  WorkflowAction,
} from "../../../platform/accounting/records/workflow-actions";

/** An action that only needs told what the test is about. */
export const workflowAction = (fields: Partial<WorkflowAction> = {}): WorkflowAction => ({
  id: "a1",
  family: "bank.setup",
  subject_key: "subject",
  title: "Titre",
  summary: "",
  impact: "",
  stage: "bank",
  severity: "soft",
  readiness: "ready",
  execution: { kind: "prompt_agent", prompt: "", period_id: null },
  caused_by: [],
  blocked_by: [],
  unlocks: [],
  due_date: null,
  carry_forward: false,
  business_scope: { type: "company", period_id: null, label: null },
  priority: { score: 0, urgency: 0, workflow_weight: 0, actionability: 0, materiality: 0 },
  ...fields,
});

export const actionPlan = (fields: Partial<ActionPlan> = {}): ActionPlan => ({
  quick_actions: [],
  soon: [],
  later: [],
  watch: [],
  blocked: [],
  diagnostics_summary: { total_issues: 0, hard: 0, soft: 0, missing_capabilities: [] },
  ...fields,
});

/**
 * `ofPeriod("P1")` has the id "a-P1" and a scope of P1, so actions of different periods don't
 * share an id.
 */
export const ofPeriod = (period_id: string, fields: Partial<WorkflowAction> = {}) =>
  workflowAction({
    id: `a-${period_id}`,
    business_scope: { type: "period", period_id, label: period_id },
    ...fields,
  });

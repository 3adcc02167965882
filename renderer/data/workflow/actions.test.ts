/*
 * Checks how a plan is read, counted, named and ordered for display. Plans and actions come from
 * the testing helpers, and the offered periods from plain rows that become work context options.
 * The cases mostly set two sources of one value against each other, such as a due date on the
 * action and another on its period, to fix which one wins.
 */
import { expect, test } from "vitest";
import type { WorkflowAction } from "../../../platform/accounting/records/workflow-actions";
import { actionPlan, ofPeriod, workflowAction } from "../testing/workflow-action";
import { toWorkContextOptions } from "../work-context/options";
import { parseActionPlan } from "./action-plan";
import {
  compareWorkflowActionsForDisplay,
  getWorkflowActionCounter,
  getWorkflowActionDisplayTitle,
  getWorkflowActionPeriodId,
} from "./actions";

const periods = (...rows: object[]) => toWorkContextOptions(rows);

test("a plan is read with the agent's prompts in public words", () => {
  // This prompt must not come through: parsing replaces it with a sentence made of title, period
  // and summary.
  const secret = { kind: "prompt_agent", prompt: "call fiscal_action", period_id: null } as const;
  const titled = workflowAction({
    title: " Relevé ",
    summary: " Mars manque. ",
    execution: secret,
  });
  // A blank title is replaced by "cette action". The period is added because neither title nor
  // summary names it.
  const untitled = ofPeriod("Mars 2026", { title: " ", execution: secret });
  const plan = parseActionPlan({ quick_actions: [titled], soon: [untitled], later: "?" });
  expect(plan?.quick_actions[0]?.execution.prompt).toBe(
    "Aidez-moi avec l'action « Relevé ». Mars manque.",
  );
  expect(plan?.soon[0]?.execution.prompt).toBe(
    "Aidez-moi avec l'action « cette action » pour Mars 2026.",
  );
  // A bucket that is no list reads as empty, but without a list of quick actions there is no plan
  // at all.
  expect(plan?.later).toEqual([]);
  expect(parseActionPlan({ soon: [titled] })).toBeNull();
});

test("the counter tells as many actions as the plan lists, in the tone of the whole plan", () => {
  const plan = actionPlan({
    quick_actions: [ofPeriod("P1"), ofPeriod("P2"), ofPeriod("P1", { subject_key: "other" })],
    blocked: [ofPeriod("P3", { subject_key: "third" })],
  });
  // Just the P2 action is counted, yet the tone is hard because of the blocked action of P3, which
  // isn't offered.
  expect(getWorkflowActionCounter(plan, periods({ period_id: "P2" }))).toEqual({
    total: 1,
    tone: "hard",
  });
  expect(getWorkflowActionCounter(plan)?.total).toBe(4);
  expect(getWorkflowActionCounter(plan, periods({ period_id: "P9" }))).toBeNull();
});

/**
 * The qualifier always says P3, so the rows below show when it is used and when the scope decides.
 */
const key = (scope_type: "period" | "company", scope_id: string | null) => ({
  scope_type,
  scope_id,
  qualifiers: [
    { key: "period", value: "P3" },
    { key: "form", value: "ca3" },
  ] as const,
});

// The business scope's P1 wins over the key's P2. A period key without an id gives null and
// doesn't fall back on P3, whereas a company key does.
test.each([
  [ofPeriod("P1", { key: key("period", "P2") }), "P1"],
  [workflowAction({ key: key("period", null) }), null],
  [workflowAction({ key: key("company", null) }), "P3"],
  [workflowAction(), null],
])("the action %# belongs to its period", (action: WorkflowAction, period) => {
  expect(getWorkflowActionPeriodId(action)).toBe(period);
});

test("a declaration to prepare is named by its form", () => {
  const fields = { title: "Préparer", key: key("company", null) };
  const prepare = workflowAction({ ...fields, family: "declaration.prepare" });
  expect(getWorkflowActionDisplayTitle(prepare)).toBe("Préparer la déclaration de TVA (CA3)");
  expect(getWorkflowActionDisplayTitle(workflowAction(fields))).toBe("Préparer");
});

test("actions are shown by what is due first", () => {
  const options = periods(
    { period_id: "none", start_date: "2024-01-01" },
    { period_id: "may", due_date: "2024-05-15", start_date: "2024-03-01" },
    { period_id: "may, undated", due_date: "2024-05-15" },
    { period_id: "june", due_date: "2024-06-15" },
  );
  // The action's own 15 April beats its period's 15 June, so "june" leads. The two of 15 May are
  // told apart by start date, a missing one first. "none" has no due date and comes last, although
  // its period starts earliest.
  const actions = [
    ofPeriod("none"),
    ofPeriod("may"),
    ofPeriod("may, undated"),
    ofPeriod("june", { due_date: "2024-04-15" }),
  ];
  actions.sort((left, right) => compareWorkflowActionsForDisplay(left, right, options));
  expect(actions.map(getWorkflowActionPeriodId)).toEqual(["june", "may, undated", "may", "none"]);
});

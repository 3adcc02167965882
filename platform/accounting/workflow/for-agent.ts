import type { WorkflowPresentation } from "../records/workflow";
import type { ActionPlan, WorkflowAction, WorkflowIssue } from "../records/workflow-actions";

/** A few cases of each kind tell a model enough, and views have the rest. */
const mostCases = 5;
/** The view of returns has the rest, a whole year ahead. */
const mostReturns = 12;

const lists = ["quick_actions", "soon", "later", "watch", "blocked"] as const;

const actionsOf = (plan: ActionPlan) => lists.flatMap((list) => plan[list]);

/**
 * The plan for a model, which is sent every word of it again with each request: each action once, and of the
 * returns those that are still to be filed. What an action waits for may stand in the company's plan alone.
 */
export function forAgent(snapshot: WorkflowPresentation, whole: ActionPlan) {
  const { component, period_id, period_status, action_plan: plan, inventory } = snapshot;
  const titles = new Map([
    ...actionsOf(whole).map(({ id, title, business_scope: { label } }): [string, string] => [
      id,
      label ? `${title} (${label})` : title,
    ]),
    ...actionsOf(plan).map(({ id, title }): [string, string] => [id, title]),
  ]);
  const told = (action: WorkflowAction) => toldShortly(action, titles);
  const pending = inventory.obligations
    .filter(({ status }) => status === "PENDING")
    .toSorted((a, b) => (a.due_date ?? "").localeCompare(b.due_date ?? ""));
  const later = pending.length - mostReturns;
  return {
    component,
    period_id,
    ...(period_status && { period_status: { ...period_status, declarations: undefined } }),
    plan: Object.fromEntries(
      lists.flatMap((list) => (plan[list].length > 0 ? [[list, plan[list].map(told)]] : [])),
    ) as Partial<Record<keyof ActionPlan, ReturnType<typeof told>[]>>,
    to_file: pending
      .slice(0, mostReturns)
      .map(({ form_code, period_id: period, due_date, declaration_status_label }) => ({
        form_code,
        period_id: period,
        due_date,
        state: declaration_status_label,
      })),
    ...(later > 0 && { to_file_later: later }),
    prepared: inventory.declarations
      .filter(
        ({ state, form_code, period_id: period }) =>
          state === "PREPARED" ||
          // After a mere reopening nothing is to correct.
          (state === "NEEDS_REVISION" &&
            pending.some((one) => one.form_code === form_code && one.period_id === period)),
      )
      .map(({ id, form_code, period_id: period, state, payable, left_to_pay, carried }) => ({
        declaration_id: id,
        form_code,
        period_id: period,
        state,
        // Of one to revise, the former sums: they mislead.
        ...(state === "PREPARED" && { payable, left_to_pay, carried }),
      })),
  };
}

function toldShortly(action: WorkflowAction, titles: ReadonlyMap<string, string>) {
  const { title, summary, business_scope: scope, due_date, blocked_by, caused_by, entry } = action;
  return {
    title,
    summary,
    ...(scope.period_id && { period: scope.label, period_id: scope.period_id }),
    ...(due_date && { due_date }),
    ...(blocked_by.length > 0 && {
      after: [...new Set(blocked_by.map((id) => titles.get(id) ?? id))],
    }),
    ...(caused_by.length > 0 && { because: caused_by.map(casesOf) }),
    ...(entry && { entry }),
  };
}

function casesOf({ code, entity_ids, examples = [] }: WorkflowIssue) {
  const named = examples.slice(0, mostCases).map(({ text, entity_id, view_name }) => ({
    text,
    ...(entity_id && { id: entity_id }),
    ...(view_name && { view: view_name }),
  }));
  const ids = named.some(({ id }) => id) ? [] : entity_ids.slice(0, mostCases);
  return {
    code,
    count: entity_ids.length,
    ...(named.length > 0 && { examples: named }),
    ...(ids.length > 0 && { ids }),
  };
}

/*
 * Answers what screens ask about a workflow action: whether it can run, which period it belongs
 * to, when it is due, how it is titled and where it sorts. Much of it rests on one path: the
 * action gives a period id, and that id finds the matching option among the periods offered. The
 * option then supplies the label and dates that the action lacks. Nothing here changes a plan or
 * an action.
 */
import { todayIso } from "../../../platform/accounting/records/days";
import type {
  ActionPlan,
  WorkflowAction,
} from "../../../platform/accounting/records/workflow-actions";
import { getFiscalFormActionTargetLabel } from "../../state/suggestions/fiscal-forms";
import type { WorkContextOption } from "../work-context/options";
import { flattenWorkflowActions } from "./action-plan";

type Options = readonly WorkContextOption[];

/**
 * A deny list: a readiness that isn't named here leaves the action executable, provided its
 * execution kind isn't "none".
 */
const NON_EXECUTABLE_READINESS: ReadonlySet<string> = new Set([
  "blocked",
  "scheduled",
  "done",
  "not_applicable",
]);

export const isWorkflowActionExecutable = ({ execution, readiness }: WorkflowAction) =>
  execution.kind !== "none" && !NON_EXECUTABLE_READINESS.has(readiness);

export const isWorkflowActionBlocking = ({ severity }: WorkflowAction) => severity === "blocking";

export const isWorkflowActionCarryForward = (action: WorkflowAction) =>
  action.carry_forward === true;

const qualifier = ({ key }: WorkflowAction, name: "form" | "period") =>
  key?.qualifiers?.find((entry) => entry.key === name)?.value;

/**
 * The first source that applies decides. A key of period scope ends the search even when its id is
 * null, so the "period" qualifier is read just for keys of another scope.
 */
export function getWorkflowActionPeriodId(action: WorkflowAction): string | null {
  const { business_scope, key } = action;
  if (business_scope?.period_id) return business_scope.period_id;
  if (key?.scope_type === "period") return key.scope_id ?? null;
  return qualifier(action, "period") ?? null;
}

/**
 * Undefined means either that the action has no period or that its period isn't offered. The
 * visibility check has to tell these apart, so it looks at the period id as well.
 */
function optionOf(action: WorkflowAction, options: Options): WorkContextOption | undefined {
  const periodId = getWorkflowActionPeriodId(action);
  return periodId ? options.find((option) => option.periodId === periodId) : undefined;
}

/** Actions of periods that aren't offered are left out, as long as any are. */
const isWorkflowActionVisibleInWorkContexts = (action: WorkflowAction, options: Options) =>
  options.length === 0 || !getWorkflowActionPeriodId(action) || Boolean(optionOf(action, options));

/**
 * Actions without a period stay whatever the options are, and without options the whole plan is
 * returned, in bucket order.
 */
export const getVisibleWorkflowActions = (plan: ActionPlan | null, options: Options = []) =>
  flattenWorkflowActions(plan).filter((action) =>
    isWorkflowActionVisibleInWorkContexts(action, options),
  );

interface WorkflowActionCounter {
  readonly total: number;
  readonly tone: "hard" | "soft" | "neutral";
}

/** As many as the plan lists. */
export function getWorkflowActionCounter(
  plan: ActionPlan | null | undefined,
  options: Options = [],
): WorkflowActionCounter | null {
  if (!plan) return null;
  const total = getVisibleWorkflowActions(plan, options).length;
  // Null stands for nothing to count, so a counter that is returned has a total of at least 1.
  if (total === 0) return null;
  // The tone is taken from the whole plan, not from the actions counted: one visible action is
  // "hard" if an action of another period is blocked.
  const { diagnostics_summary: summary, blocked } = plan;
  if (summary?.hard > 0 || blocked.length > 0) return { total, tone: "hard" };
  return { total, tone: summary?.soft > 0 ? "soft" : "neutral" };
}

export const asksAnnualReturn = ({ subject_key }: WorkflowAction) =>
  subject_key === "declaration.special_cases:liasse_regime_choice";

/** Whoever is asked whether somebody else kept a period isn't late with it. */
export const asksWhoKept = ({ subject_key }: WorkflowAction) =>
  subject_key.startsWith("period.close_previous:");

/**
 * For a question about who kept a period, a day gone by is dropped: due 2025-05-14 gives null on
 * 2025-05-15, while today's date still stands. The period's own due date isn't used there either.
 * Other actions fall back on it when they have none.
 */
export function getWorkflowActionDueDate(action: WorkflowAction, options: Options) {
  const { due_date } = action;
  if (asksWhoKept(action)) return due_date && due_date >= todayIso() ? due_date : null;
  return due_date || optionOf(action, options)?.dueDate || null;
}

/**
 * The label is the option's, not that of the action's business scope, and `dueDate` can still be
 * null.
 */
export function getWorkflowActionPeriodContext(action: WorkflowAction, options: Options) {
  const option = optionOf(action, options);
  if (!option) return null;
  const { periodId, label } = option;
  return { periodId, label, dueDate: getWorkflowActionDueDate(action, options) };
}

export const getWorkflowActionFormCode = (action: WorkflowAction): string | null =>
  qualifier(action, "form") ?? null;

/**
 * The title is replaced just when the family is "declaration.prepare" and the key names a form;
 * otherwise it is returned as it is, untrimmed.
 */
export function getWorkflowActionDisplayTitle(action: WorkflowAction): string {
  const form = getWorkflowActionFormCode(action);
  if (action.family !== "declaration.prepare" || !form) return action.title;
  return `Préparer ${getFiscalFormActionTargetLabel(form)}`;
}

type ActionMap = ReadonlyMap<string, WorkflowAction>;

/** Those that stand in another plan have no title here. */
const titlesOf = (ids: readonly string[], actions: ActionMap): string[] =>
  ids.flatMap((id) => {
    // `flatMap` drops the empty list, so the titles can be fewer than the ids and don't line up
    // with them.
    const action = actions.get(id);
    return action ? getWorkflowActionDisplayTitle(action) : [];
  });

export const getWorkflowActionBlockedByTitles = (action: WorkflowAction, actions: ActionMap) =>
  titlesOf(action.blocked_by ?? [], actions);

export const getWorkflowActionUnlockTitles = (action: WorkflowAction, actions: ActionMap) =>
  titlesOf(action.unlocks ?? [], actions);

/** ISO days order as text. */
const compareTexts = (left: string, right: string) => (left < right ? -1 : left > right ? 1 : 0);

/** Orders actions of known periods by what is due first; others stay where they are. */
export function compareWorkflowActionsForDisplay(
  left: WorkflowAction,
  right: WorkflowAction,
  options: Options,
): number {
  const [a, b] = [optionOf(left, options), optionOf(right, options)];
  if (!a || !b) return 0;
  // "~" sorts after digits, which puts actions without a due date last.
  const undated = "~";
  // Each comparison counts only when those before it gave 0. A missing start or end date is read
  // as "" and comes first, the reverse of a missing due date.
  return (
    compareTexts(left.due_date || a.dueDate || undated, right.due_date || b.dueDate || undated) ||
    compareTexts(a.startDate ?? "", b.startDate ?? "") ||
    compareTexts(a.endDate ?? "", b.endDate ?? "") ||
    a.label.localeCompare(b.label)
  );
}

import type {
  NextEntry,
  PlanProjection,
  ProjectionLane,
} from "../../platform/accounting/records/plan-projection";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import type { WorkContextOption } from "../data/work-context/options";
import {
  asksWhoKept,
  getWorkflowActionDisplayTitle,
  getWorkflowActionDueDate,
  getWorkflowActionPeriodId,
  isWorkflowActionBlocking,
  isWorkflowActionCarryForward,
} from "../data/workflow/actions";
import {
  formatWorkflowPeriodDate,
  getWorkflowActionDeadlineBadge,
  getWorkflowPeriodDeadlineBadge,
} from "../data/workflow/deadlines";
import { groupBy } from "../foundation/values";
import {
  compareNullableDate,
  compareWorkflowUrgency,
  sortByChain,
  sortWatchSubjectActions,
} from "./orders";

type Actions = readonly WorkflowAction[];
type Periods = readonly WorkContextOption[];

/** A subject to turn to next, with what is to do for it. */
interface NextEntryItem {
  readonly entry: NextEntry;
  readonly actions: Actions;
}

/** Subjects in their order that lead on to the same ones. */
interface NextEntryGroup {
  readonly id: string;
  readonly actions: Actions;
  /** What can be done after. */
  readonly unlocks: readonly string[];
}

interface LaneSectionItem {
  readonly lane: ProjectionLane;
  readonly actions: Actions;
}

interface WatchSubject {
  readonly id: string;
  readonly label: string;
  readonly actions: Actions;
}

function isFor({ subject_key, period_ids }: NextEntry, action: WorkflowAction): boolean {
  if (action.subject_key !== subject_key) return false;
  return period_ids.length === 0 || period_ids.includes(getWorkflowActionPeriodId(action) ?? "");
}

const isHard = ({ entry, actions }: NextEntryItem) =>
  entry.blocking || actions.some(isWorkflowActionBlocking);

function compareNextEntryItems(left: NextEntryItem, right: NextEntryItem): number {
  const [one, other] = [left.actions[0], right.actions[0]];
  return (
    left.entry.rank - right.entry.rank || (one && other ? compareWorkflowUrgency(one, other) : 0)
  );
}

/** What is late; what holds up the next return, and the first of the rest: each from the earliest day on. */
export function selectNowEntries(items: readonly NextEntryItem[]): NextEntryItem[] {
  const byDay = (some: readonly NextEntryItem[]) =>
    some.toSorted((one, other) => compareNullableDate(one.entry.deadline, other.entry.deadline));
  const others = items.filter(({ entry }) => !entry.overdue).sort(compareNextEntryItems);
  const hard = others.filter(isHard);
  const deadline = hard[0]?.entry.deadline;
  return [
    ...byDay(items.filter(({ entry }) => entry.overdue)),
    ...byDay([
      ...hard.filter(({ entry }) => entry.deadline === deadline),
      ...others.filter((item) => !isHard(item)).slice(0, 1),
    ]),
  ];
}

export function groupNextEntries(items: readonly NextEntryItem[]): NextEntryGroup[] {
  let run = 0;
  let last = "";
  // Returns stand in one place; all others keep the order of their deadlines.
  const keyOf = ({ entry: { subject_key, unlocks } }: NextEntryItem) => {
    const isReturn = subject_key.startsWith("declaration.");
    const key = isReturn ? "returns" : JSON.stringify([...new Set(unlocks)].sort());
    if (key !== last) run += 1;
    last = key;
    return isReturn ? key : `${run}`;
  };
  return [...groupBy(items, keyOf).values()].map((alike) => ({
    // What they lead on to changes as the work goes on.
    id: alike[0]?.entry.subject_key ?? "",
    actions: [...new Set(alike.flatMap(({ actions }) => actions))],
    unlocks: [...new Set(alike.flatMap(({ entry }) => entry.unlocks))],
  }));
}

/** For a period that has something to do, but no place among those of the plan. */
function fallbackProjectionLane(periodId: string, periods: Periods): ProjectionLane {
  const period = periods.find((option) => option.periodId === periodId);
  return {
    period_id: periodId,
    label: period?.label ?? "Période",
    status: period?.stage ?? "open",
    deadline: period?.dueDate ?? null,
    deadline_label: formatWorkflowPeriodDate(period?.dueDate) ?? "",
    overdue: getWorkflowPeriodDeadlineBadge(period)?.variant === "critical",
    trustworthy: true,
    stages: {},
    notes: [],
  };
}

/** A step may be due before its period: the result of a year is shared out before the next one is declared. */
function withFirstDay(lane: ProjectionLane, actions: Actions, periods: Periods): ProjectionLane {
  const days = actions.map((action) => getWorkflowActionDueDate(action, periods));
  const deadline = days.sort(compareNullableDate)[0] ?? null;
  if (lane.status !== "open" || compareNullableDate(deadline, lane.deadline) >= 0) return lane;
  const overdue = getWorkflowActionDeadlineBadge(deadline)?.variant === "critical";
  return { ...lane, deadline, deadline_label: formatWorkflowPeriodDate(deadline) ?? "", overdue };
}

function laneItems(actions: Actions, lanes: readonly ProjectionLane[], periods: Periods) {
  const byPeriod = groupBy(actions, (action) => getWorkflowActionPeriodId(action) ?? "");
  const known = lanes.filter(({ period_id }) => byPeriod.has(period_id));
  const others = [...byPeriod.keys()]
    .filter((id) => !known.some(({ period_id }) => period_id === id))
    .map((id): ProjectionLane => {
      const lane = fallbackProjectionLane(id, periods);
      const isAsked = byPeriod.get(id)?.every(asksWhoKept);
      return isAsked ? { ...lane, deadline_label: "", overdue: false } : lane;
    });
  /** What is closed waits behind all that falls due. */
  const dueOn = ({ status, deadline }: ProjectionLane) => (status === "open" ? deadline : null);
  return [...known, ...others]
    .map((lane) => withFirstDay(lane, byPeriod.get(lane.period_id) ?? [], periods))
    .sort((one, other) => compareNullableDate(dueOn(one), dueOn(other)))
    .map(
      (lane): LaneSectionItem => ({
        lane,
        actions: sortByChain(byPeriod.get(lane.period_id) ?? []),
      }),
    );
}

function watchSubjects(actions: Actions, periods: Periods): WatchSubject[] {
  return [...groupBy(actions, ({ subject_key, id }) => subject_key || id)].map(([id, alike]) => ({
    id,
    label: alike[0] ? getWorkflowActionDisplayTitle(alike[0]) : "",
    actions: sortWatchSubjectActions(alike, periods),
  }));
}

/** Puts each action where it is looked for: now, with the company, with its period, or to be watched. */
export function planSections(
  actions: Actions,
  { next, lanes }: Pick<PlanProjection, "next" | "lanes">,
  periods: Periods,
) {
  const isWatched = (action: WorkflowAction) =>
    isWorkflowActionCarryForward(action) && !isWorkflowActionBlocking(action);
  const active = actions.filter((action) => !isWatched(action));
  const now = selectNowEntries(
    next.flatMap((entry) => {
      const own = active.filter((action) => isFor(entry, action)).sort(compareWorkflowUrgency);
      return own.length > 0 ? [{ entry, actions: own }] : [];
    }),
  );
  const shown = new Set(now.flatMap((item) => item.actions));
  const backlog = active.filter((action) => !shown.has(action));
  const hasPeriod = (action: WorkflowAction) => getWorkflowActionPeriodId(action) !== null;
  return {
    now,
    company: sortByChain(backlog.filter((action) => !hasPeriod(action))),
    lanes: laneItems(backlog.filter(hasPeriod), lanes, periods),
    watch: watchSubjects(actions.filter(isWatched), periods),
  };
}

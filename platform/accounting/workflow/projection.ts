/*
 * Turns planned actions into a picture of the work ahead: which subjects to take up next, which
 * are blocked or only watched, and a lane for each period with one cell per stage. Actions are
 * first grouped by subject key, so the lists and most counts are of subjects, not of actions.
 * Lanes don't use those planned actions: each drafts the work of its period anew from the facts,
 * so the plan and the facts handed in have to belong together. Whether something is near or
 * overdue depends on the facts' own today.
 */
import type { PeriodRecord } from "../periods/load";
import { isSettled } from "../periods/status";
import { addDays, addMonths, formatDay } from "../records/days";
import { groupBy } from "../records/group";
import type {
  NextEntry,
  PipelineStageCell,
  PlanProjection,
  ProjectionLane,
  ProjectionSubject,
} from "../records/plan-projection";
import { PROJECTION_STAGES, type ProjectionStage } from "../records/workflow-actions";
import type { WorkFacts } from "./facts";
import { byPriority, notice, type PlacedDraft, type PlannedAction, placeDrafts } from "./plan";
import { isInWork, periodActions, workWithin } from "./work";

const mostNext = 5;

/** The work ahead by subject, and each of the periods on its way through the stages. */
export function projectPlan(
  planned: readonly PlannedAction[],
  periods: readonly PeriodRecord[],
  facts: WorkFacts,
): PlanProjection {
  const subjects = [...groupBy(planned, ({ action }) => action.subject_key).values()];
  const isFree = ({ action }: PlannedAction) =>
    action.readiness === "ready" && !action.carry_forward;
  // One free action is enough to bring a subject here. Its blocked and watched actions are then
  // dropped, so title, deadline and unlocks speak of the free ones alone, with the most pressing
  // first.
  const next = subjects
    .filter((alike) => alike.some(isFree))
    .map((alike) => alike.filter(isFree).sort((one, other) => byPriority(one.action, other.action)))
    .sort((some, others) => {
      const [one, other] = [some[0], others[0]];
      // A deadline that is near goes before any score. "none" sorts after every date, because
      // digits come before letters.
      const [soon, later] = [dueSoon(some, facts), dueSoon(others, facts)];
      return soon.localeCompare(later) || (one && other ? byPriority(one.action, other.action) : 0);
    });
  // Blocked and watched are independent marks. A subject whose actions all carry both is in both
  // lists, and one that mixes a blocked action with a watched one that is ready may be in neither,
  // so the counts need not add up.
  const blocked = subjects.filter((alike) =>
    alike.every(({ action }) => action.readiness === "blocked"),
  );
  const watch = subjects.filter((alike) => alike.every(({ action }) => action.carry_forward));
  const lanes = periods.flatMap((period) => laneOf(period, facts) ?? []);
  return {
    next: next.slice(0, mostNext).map((alike, rank) => entryOf(alike, rank + 1, planned, facts)),
    more_subjects: Math.max(next.length - mostNext, 0),
    lanes,
    blocked: blocked.map(nameOf),
    watch: watch.map(nameOf),
    company: subjects.filter((alike) => alike.every(({ draft }) => !draft.period)).map(nameOf),
    counts: {
      subjects: subjects.length,
      subjects_actionable: next.length,
      subjects_blocked: blocked.length,
      subjects_watch: watch.length,
      lanes: lanes.length,
      overdue_lanes: lanes.filter(({ overdue }) => overdue).length,
    },
  };
}

/** The earliest deadline that has come, or is near; all others follow. */
function dueSoon(alike: readonly PlannedAction[], { today }: WorkFacts): string {
  // Days are written year first, so sorting them as text puts the earliest in front. With today at
  // 2026-03-01 and a notice of 30 days, 2026-03-31 is returned and 2026-04-01 gives "none".
  const deadline = alike.flatMap(({ action }) => action.due_date ?? []).sort()[0];
  return deadline && deadline <= addDays(today, notice) ? deadline : "none";
}

/**
 * The first action speaks for its group, which for the next subjects is the most pressing one.
 */
function nameOf([first]: readonly PlannedAction[]): ProjectionSubject {
  return { title: first?.action.title ?? "", subject_key: first?.action.subject_key ?? "" };
}

function entryOf(
  alike: readonly PlannedAction[],
  rank: number,
  all: readonly PlannedAction[],
  { today }: WorkFacts,
): NextEntry {
  // Unlike in dueSoon, a deadline far ahead is shown too. One that falls today is not overdue yet.
  const deadline = alike.flatMap(({ action }) => action.due_date ?? []).sort()[0] ?? null;
  // Actions name what they unlock by id; the titles are looked up in the whole plan, since the
  // unlocked work often has another subject.
  const unlocked = new Set(alike.flatMap(({ action }) => action.unlocks));
  const titles = all.flatMap(({ action }) => (unlocked.has(action.id) ? action.title : []));
  return {
    ...nameOf(alike),
    rank,
    period_ids: alike.flatMap(({ draft }) => draft.period?.id ?? []),
    blocking: alike.some(({ draft }) => draft.blocking),
    because: [...new Set(alike.map(({ action }) => action.impact))].slice(0, 1),
    unlocks: [...new Set(titles)],
    deadline,
    deadline_label: deadline ? formatDay(deadline) : "",
    overdue: deadline !== null && deadline < today,
  };
}

/** None for a period in which nothing is to do and that ended long ago, or has not begun. */
function laneOf(period: PeriodRecord, facts: WorkFacts): ProjectionLane | undefined {
  const { today } = facts;
  if (period.managed_externally || period.is_unclaimed || period.start_date > today) {
    return undefined;
  }
  const work = workWithin(period, facts);
  // Drafts are placed among those of this period alone. A wait for work of another period blocks a
  // cell only if the draft names it in its own `before`.
  const planned = placeDrafts(periodActions(work, facts));
  const ended = period.end_date < today;
  // A period without work that ended on 2025-03-31 keeps its lane up to 2026-03-31.
  if (planned.length === 0 && !(ended && addMonths(period.end_date, 12) >= today)) return undefined;
  const open = isInWork(period);
  const statements = work.matters.filter(({ kind }) => kind === "statement").length;
  const isIncomplete = work.matters.some(({ blocking, kind }) => blocking || kind === "statement");
  // A period that is no longer in work has no deadline here, and so can't be overdue.
  const deadline = open ? period.due_date : null;
  return {
    period_id: period.id,
    label: period.label,
    status: open ? "open" : isIncomplete ? "closed_degraded" : "closed",
    deadline,
    deadline_label: deadline ? formatDay(deadline) : "",
    overdue: deadline !== null && deadline < today,
    trustworthy: !work.matters.some(({ blocking }) => blocking) && statements === 0,
    notes: statements > 0 ? ["relevés bancaires incomplets"] : [],
    stages: Object.fromEntries(
      PROJECTION_STAGES.map((stage) => [stage, cellOf(stage, period, planned, ended)]),
    ),
  };
}

function cellOf(
  stage: ProjectionStage,
  period: PeriodRecord,
  planned: readonly PlacedDraft[],
  ended: boolean,
): PipelineStageCell {
  const here = planned.filter(({ draft }) => draft.stage === stage);
  if (here.length === 0) {
    return { state: isProven(stage, period, ended) ? "done" : "none", count: 0, blocking: false };
  }
  // One draft that is free and more than a watched remark makes the cell actionable, whatever else
  // waits. Failing that, one that waits makes it blocked; what remains is free and only watched. A
  // draft without a list of matters counts as one, so three matters and one such draft give 4.
  return {
    state: here.some(
      ({ draft, before }) => before.length === 0 && (draft.blocking || !draft.watched),
    )
      ? "actionable"
      : here.some(({ before }) => before.length > 0)
        ? "blocked"
        : "info",
    count: here.reduce((sum, { draft }) => sum + (draft.matters?.length ?? 1), 0),
    blocking: here.some(({ draft }) => draft.blocking),
  };
}

/** Nothing open proves little while a period still runs, or where it has no such stage. */
function isProven(stage: ProjectionStage, period: PeriodRecord, ended: boolean): boolean {
  if (stage === "closing") return period.stage === "closed";
  // `every` is true for an empty list, so a period without obligations has to be ruled out first.
  if (stage === "declaration") {
    return period.obligations.length > 0 && period.obligations.every(isSettled);
  }
  return ended && period.type !== "IS_ACOMPTE";
}

import { createHash } from "node:crypto";
import { addDays, type Day, daysBetween } from "../records/days";
import {
  type ActionPlan,
  PROJECTION_STAGES,
  type WorkflowAction,
} from "../records/workflow-actions";
import type { Draft } from "./draft";

/** A draft among the others. */
export interface PlacedDraft {
  readonly draft: Draft;
  /** What has to be done first. */
  readonly before: readonly Draft[];
}

export function placeDrafts(drafts: readonly Draft[]): PlacedDraft[] {
  return drafts.map((draft) => ({
    draft,
    before: [
      ...drafts.filter((other) => other !== draft && draft.waitsFor?.(other)),
      ...(draft.before ?? []),
    ],
  }));
}

export interface PlannedAction {
  readonly draft: Draft;
  readonly action: WorkflowAction;
}

/** Gives each action its mark, what it waits for and how much it presses. */
export function planActions(
  drafts: readonly Draft[],
  { company, today }: { readonly company: string; readonly today: Day },
): PlannedAction[] {
  const idsOf = (some: readonly Draft[]) => some.map((draft) => markOf(draft, company));
  const placed = placeDrafts(drafts);
  return placed.map(({ draft, before }) => {
    const unlocks = placed.flatMap((other) => (other.before.includes(draft) ? other.draft : []));
    const { family, subject, title, summary, impact, stage, form, period } = draft;
    const { blocking = false, watched = false, dueDate = null } = draft;
    const isPlaced = !period || `${title} ${summary}`.includes(period.label);
    const action: WorkflowAction = {
      id: markOf(draft, company),
      family,
      key: {
        scope_type: period ? "period" : "company",
        scope_id: period?.id ?? null,
        qualifiers: form ? [{ key: "form", value: form }] : [],
      },
      subject_key: subject,
      alternative_group: draft.alternatives ?? null,
      title,
      summary,
      impact,
      stage,
      severity: blocking ? "blocking" : "soft",
      readiness: before.length > 0 ? "blocked" : "ready",
      execution: {
        kind: "prompt_agent",
        prompt: `${title}${isPlaced ? "" : ` (${period.label})`}. ${summary}`,
        period_id: period?.id ?? null,
      },
      caused_by: draft.issues?.() ?? [],
      blocked_by: idsOf(before),
      unlocks: idsOf(unlocks),
      due_date: dueDate,
      carry_forward: watched && !blocking,
      business_scope: {
        type: period ? "period" : "company",
        period_id: period?.id ?? null,
        label: period?.label ?? null,
      },
      ...(draft.entry && { entry: draft.entry }),
      ...(draft.entryChoices && { entry_choices: draft.entryChoices }),
      ...(draft.asset && { asset: draft.asset }),
      ...(draft.answers && { answers: draft.answers }),
      ...(draft.months && { months: draft.months }),
      ...(draft.deductions && { deductions: draft.deductions }),
      priority: priorityOf(draft, before.length === 0, today),
    };
    return { draft, action };
  });
}

/** The same as long as the work is the same, and no other company's. */
function markOf({ family, subject, period, form }: Draft, company: string): string {
  const parts = JSON.stringify([company, family, subject, period?.id, form]);
  return `action_${createHash("sha256").update(parts).digest("hex").slice(0, 24)}`;
}

/** Days before its date from which an action presses more each day. */
export const notice = 30;

function priorityOf(draft: Draft, free: boolean, today: Day) {
  const { blocking, dueDate, stage, matters = [] } = draft;
  // What has no date is asked for today.
  const days = dueDate ? daysBetween(today, dueDate) : 0;
  const urgency = Math.min(Math.max(notice - days, 0), 2 * notice);
  // Early work makes later work possible. Former books come before all: they are taken over whole
  // only while nothing else is approved.
  const place = draft.alternatives === "opening_balances" ? -1 : PROJECTION_STAGES.indexOf(stage);
  const stagesLeft = PROJECTION_STAGES.length - place;
  // What was found in a year can't be mended once it is closed.
  const workflow_weight = 10 * stagesLeft - (draft.family.endsWith(".generate_closing") ? 5 : 0);
  return {
    score: (blocking ? 100 : 0) + (free ? 50 : 0) + urgency + workflow_weight,
    urgency,
    workflow_weight,
    actionability: free ? 1 : 0,
    materiality: Math.round(matters.reduce((sum, { amount }) => sum + Math.abs(amount ?? 0), 0)),
  };
}

/** What presses more comes first, then what was due earlier; the rest stays in the order of its rules. */
export function byPriority(one: WorkflowAction, other: WorkflowAction): number {
  const late = "9999";
  return (
    other.priority.score - one.priority.score ||
    (one.due_date ?? late).localeCompare(other.due_date ?? late)
  );
}

type Bucket = Exclude<keyof ActionPlan, "diagnostics_summary">;

/** Puts the actions under what to do now, soon, later, or only after others. */
export function sortPlan(planned: readonly PlannedAction[], today: Day): ActionPlan {
  const sorted = planned.map(({ action }) => action).sort(byPriority);
  const inBucket = (bucket: Bucket) =>
    sorted.filter((action) => bucketOf(action, today) === bucket);
  const open = [...new Set(planned.flatMap(({ draft }) => draft.matters ?? []))];
  const bare = planned.filter(({ draft }) => !draft.matters);
  const hard =
    open.filter(({ blocking }) => blocking).length +
    bare.filter(({ draft }) => draft.blocking).length;
  const total_issues = open.length + bare.length;
  return {
    quick_actions: inBucket("quick_actions"),
    soon: inBucket("soon"),
    later: inBucket("later"),
    watch: inBucket("watch"),
    blocked: inBucket("blocked"),
    diagnostics_summary: {
      total_issues,
      hard,
      soft: total_issues - hard,
      missing_capabilities: [],
    },
  };
}

function bucketOf({ readiness, carry_forward, due_date }: WorkflowAction, today: Day): Bucket {
  if (readiness === "blocked") return "blocked";
  if (carry_forward) return "watch";
  if (!due_date || due_date <= today) return "quick_actions";
  return due_date <= addDays(today, notice) ? "soon" : "later";
}

/*
 * Assembles the workflow payload for one period, or for the whole company when no period is given,
 * out of facts that are passed in. Drafts of work become planned actions, and that one list feeds
 * both the sorted plan and the projection. The inventory and the period status are worked out
 * separately from the same facts. Without a period the id, the dates and the status are null.
 */
import type { PeriodRecord } from "../periods/load";
import { firstOf, type MissingWork } from "../periods/missing-work";
import { formatDay } from "../records/days";
import { holds } from "../records/exercise";
import type {
  PeriodStatusRecord,
  WorkflowInventory,
  WorkflowPresentation,
} from "../records/workflow";
import type { WorkFacts } from "./facts";
import { obligationRows } from "./filings";
import { planActions, sortPlan } from "./plan";
import { projectPlan } from "./projection";
import { actionsFor, allActions, workWithin } from "./work";

/** The state of the work on one period, or on the whole company. */
export function snapshotOf(
  facts: WorkFacts,
  period: PeriodRecord | undefined,
): WorkflowPresentation {
  const drafts = period ? actionsFor(period, facts) : allActions(facts);
  const planned = planActions(drafts, { company: facts.company?.siren ?? "", today: facts.today });
  // The chosen period is matched by identity, so it must be the very object held in facts.periods;
  // a copy of a month would leave this list empty.
  const periods = facts.periods.filter((one) => !period || isWithin(one, period));
  return {
    component: "workflow",
    period_id: period?.id ?? null,
    inventory: inventoryOf(facts, period),
    checklist: { groups: [] },
    action_plan: sortPlan(planned, facts.today),
    plan_projection: projectPlan(planned, periods, facts),
    period_status: period ? statusOf(period, facts) : null,
  };
}

/**
 * An exercise brings along the periods that point to its id; a period of another type stands
 * alone.
 */
function isWithin(one: PeriodRecord, period: PeriodRecord): boolean {
  return (
    one === period ||
    (period.type === "EXERCICE" && one.exercise_id === period.id && one.type !== "EXERCICE")
  );
}

/**
 * Movements come as groups with a count: a group of 3 becomes three entries, which share one
 * object.
 */
function inventoryOf(facts: WorkFacts, period: PeriodRecord | undefined): WorkflowInventory {
  // Whatever has no day counts for the whole company only, as it can't be placed in a period.
  const isHere = ({ day }: { readonly day: string | null }) =>
    !period || (day !== null && holds({ start: period.start_date, end: period.end_date }, day));
  // A chosen period stays in even if it is managed externally. For an exercise this holds only the
  // exercise itself, so declarations tied to its months are left out below.
  const periods = period ? [period] : facts.periods.filter((one) => !one.managed_externally);
  const known = new Set(periods.map(({ id }) => id));
  return {
    phases: [],
    total: facts.pieces.filter(isHere).reduce((sum, { count }) => sum + count, 0),
    start_date: period?.start_date ?? null,
    end_date: period?.end_date ?? null,
    // Of the whole company only what is unexplained: the others are many, and settled.
    transactions: facts.movements
      .filter((one) => isHere(one) && (period !== undefined || !one.is_reconciled))
      .flatMap(({ is_reconciled, count }) => Array(count).fill({ is_reconciled })),
    obligations: periods.flatMap((one) => obligationRows(one, facts)),
    declarations: facts.declarations.filter(({ period_id }) => known.has(period_id ?? "")),
  };
}

function statusOf(period: PeriodRecord, facts: WorkFacts): PeriodStatusRecord {
  const { matters } = workWithin(period, facts);
  // Matters from missingStatements aren't blocking, so they are gathered apart: they hold back the
  // declaration and can supply the message, but add no closure code.
  const missing = matters.filter((matter) => matter.blocking);
  // Without its statement a month looks as if nothing had been paid in it.
  const untold = matters.filter(({ kind }) => kind === "statement");
  const declarable = period.declarable && untold.length === 0;
  // Open questions add to the closure codes, not to the message; a code shared by several appears
  // once.
  const asked = facts.questions.filter(({ period_id }) => period_id === period.id);
  return {
    is_partial: period.end_date >= facts.today,
    period_state: period.stage,
    period_end_date: period.end_date,
    message: messageFor({ ...period, declarable }, [...missing, ...untold], facts),
    phase: period.phase,
    declarable,
    closable: period.closable,
    closure_blocking_codes: [...new Set([...missing, ...asked].map(({ code }) => code))],
    declarations: facts.declarations
      .filter(({ period_id }) => period_id === period.id)
      .map(({ id, form_code, state, submitted_at, source_file_id }) => ({
        declaration_id: id,
        form_code,
        state,
        submitted_at,
        source_file_id,
      })),
  };
}

/** Why the period can't be declared yet. */
function messageFor(
  { stage, end_date, declarable }: PeriodRecord,
  missing: readonly MissingWork[],
  { today }: WorkFacts,
): string | null {
  // This is the narrowed declarable from statusOf, so a period held back only by a statement still
  // gets its message.
  if (stage === "closed" || declarable) return null;
  // The last day still counts as running: a period ending on 31 March names its end date through
  // that day, and what is missing from 1 April.
  if (end_date >= today) return `Cette période se termine le ${formatDay(end_date)}.`;
  return firstOf(missing) ?? null;
}

/*
 * Turns the due dates of actions and periods into the French texts, badges and groups shown for
 * deadlines. An action's date is parsed, compared with today for its badge, then given a label and
 * a key; the grouping function gathers actions that share that key. Periods take a separate path,
 * which yields a header text, a badge, and hints on whether the return can be declared yet. The
 * functions share no changing state, and several take today as a parameter so that one run
 * measures all its dates against the same moment.
 */
import type { WorkflowAction } from "../../../platform/accounting/records/workflow-actions";
import type { WorkContextOption } from "../work-context/options";
import { daysUntil, parseWorkScopeIsoDate } from "../work-context/scope-sections";
import { getWorkflowActionDueDate } from "./actions";

type Day = string | null | undefined;
type Period = WorkContextOption | null | undefined;

type WorkflowDeadlineBadge =
  | { readonly text: "En retard"; readonly variant: "critical" }
  | { readonly text: "Aujourd'hui"; readonly variant: "warning" };

/**
 * A date that is missing or can't be parsed gives no badge, and neither does one still ahead: only
 * a negative or zero count of days is worth a warning.
 */
export function getWorkflowActionDeadlineBadge(
  dueDate: Day,
  today = new Date(),
): WorkflowDeadlineBadge | undefined {
  const due = parseWorkScopeIsoDate(dueDate);
  if (!due) return undefined;
  const days = daysUntil(due, today);
  if (days < 0) return { text: "En retard", variant: "critical" };
  return days === 0 ? { text: "Aujourd'hui", variant: "warning" } : undefined;
}

/**
 * Cuts the year off: "2025-04-05" becomes "05/04". Text of another shape comes back as it is
 * rather than being lost.
 */
function formatShortDeadlineLabel(dueDate: Day): string | undefined {
  if (!dueDate) return undefined;
  const [, month, day] = /^\d{4}-(\d{2})-(\d{2})$/.exec(dueDate) ?? [];
  return month ? `${day}/${month}` : dueDate;
}

interface WorkflowDeadlinePresentation {
  readonly key: string;
  readonly dueDate: string | null;
  readonly label: string | null;
  /** With its year when that isn't this one. */
  readonly day?: string;
  readonly badge?: WorkflowDeadlineBadge;
}

export function getWorkflowDeadlinePresentation(
  dueDate: Day,
  today = new Date(),
): WorkflowDeadlinePresentation {
  // A date that can't be parsed gives undefined here, which equals no year, so it takes the long
  // form below.
  const isThisYear = parseWorkScopeIsoDate(dueDate)?.getFullYear() === today.getFullYear();
  // With today in 2025, "2025-04-05" reads "05/04" while "2026-04-05" reads "05/04/2026".
  const day = isThisYear ? formatShortDeadlineLabel(dueDate) : formatWorkflowPeriodDate(dueDate);
  // Undated actions all get this one key, so they end up in a single group, whose null label
  // leaves it without a heading.
  if (!dueDate || !day) return { key: "deadline:none", dueDate: null, label: null };
  const badge = getWorkflowActionDeadlineBadge(dueDate, today);
  // The badge's own text picks the label, so a change to either badge text has to be made here
  // too.
  const label = {
    "En retard": `Échéance dépassée ${day}`,
    "Aujourd'hui": "Échéance aujourd'hui",
    none: `Échéance ${day}`,
  }[badge?.text ?? "none"];
  return { key: `deadline:${dueDate}`, dueDate, label, day, badge };
}

interface WorkflowDeadlineGroup extends WorkflowDeadlinePresentation {
  readonly actions: readonly WorkflowAction[];
  /** Whether its heading gathers several subjects. */
  readonly grouped: boolean;
}

export function buildWorkflowActionDeadlineGroups(
  actions: readonly WorkflowAction[],
  options: readonly WorkContextOption[] = [],
  today = new Date(),
): WorkflowDeadlineGroup[] {
  // A Map keeps the order of insertion, so groups come out in the order in which their first
  // action was met; sorting is left to the caller.
  const groups = new Map<string, WorkflowDeadlinePresentation & { actions: WorkflowAction[] }>();
  for (const action of actions) {
    const deadline = getWorkflowDeadlinePresentation(
      getWorkflowActionDueDate(action, options),
      today,
    );
    const group = groups.get(deadline.key) ?? { ...deadline, actions: [] };
    group.actions.push(action);
    groups.set(deadline.key, group);
  }
  return [...groups.values()].map((group) => {
    const subjects = new Set(group.actions.map(({ subject_key }) => subject_key));
    // Two actions on the same subject don't count as several, and the undated group never does,
    // however many subjects it holds.
    return { ...group, grouped: group.label !== null && subjects.size > 1 };
  });
}

const frenchDay = new Intl.DateTimeFormat("fr-FR", {
  day: "2-digit",
  month: "2-digit",
  year: "numeric",
});

export function formatWorkflowPeriodDate(value: Day): string | undefined {
  if (!value) return undefined;
  // The fallback takes full timestamps; what neither reads is returned unchanged, since formatting
  // an invalid date would throw.
  const date = parseWorkScopeIsoDate(value) ?? new Date(value);
  return Number.isNaN(date.getTime()) ? value : frenchDay.format(date);
}

interface WorkflowPeriodHeaderMeta {
  readonly text: string;
  readonly variant: "neutral";
  readonly muted: true;
}

/** "Exercice 2026", "TVA octobre 2026". */
const closedText = (period: Period) => (period?.periodType === "EXERCICE" ? "Clôturé" : "Clôturée");

function periodHeader(period: WorkContextOption) {
  const { stage, closedAt, dueDate, periodType } = period;
  if (stage === "closed") {
    // Without a closing time this is null, undefined or empty, and the fallback to an empty string
    // keeps such a word out of the text.
    const day = closedAt && ` le ${formatWorkflowPeriodDate(closedAt)}`;
    return `${closedText(period)}${day || ""}`;
  }
  if (!dueDate) return undefined;
  const deadline = periodType === "EXERCICE" ? "1re échéance" : "échéance";
  return `${deadline} ${formatWorkflowPeriodDate(dueDate)}`;
}

export function getWorkflowPeriodHeaderMeta(period: Period): WorkflowPeriodHeaderMeta | undefined {
  const text = period ? periodHeader(period) : undefined;
  return text === undefined ? undefined : { text, variant: "neutral", muted: true };
}

/**
 * A closed period gets no badge even when its due date has passed.
 */
export const getWorkflowPeriodDeadlineBadge = (period: Period) =>
  period && period.stage !== "closed" ? getWorkflowActionDeadlineBadge(period.dueDate) : undefined;

/** Says that what is left holds nothing up. */
export function getWorkflowSoftStateText(
  period: Period,
  hard: number,
  soft: number,
): string | undefined {
  // Hard points make any reassurance false, and without soft ones there is nothing left to
  // mention.
  if (hard > 0 || soft === 0) return undefined;
  const isDeclared = period?.stage === "open" && !period.dueDate;
  if (isDeclared) return undefined;
  return period?.stage === "closed"
    ? `${closedText(period)} — reliquats à noter`
    : "Rien de bloquant — déclarable en mode dégradé";
}

/** What that means for the return of a period. Of a year each step changes what is declared. */
export function whenToDeclare(
  period: Period,
  actions: readonly WorkflowAction[],
): string | undefined {
  // The anchors keep out families that merely begin with or contain one of these names.
  const returns = actions.filter(({ family }) =>
    /^declaration\.(prepare|submit|revise)$/.test(family),
  );
  // This has to come before the next test, because every() is true of an empty list and would
  // announce a return that no action speaks of.
  if (returns.length === 0) return undefined;
  // One return that isn't blocked is enough to get past this.
  if (returns.every(({ readiness }) => readiness === "blocked")) {
    return "La déclaration vient après les étapes ci-dessous.";
  }
  return period?.periodType === "TVA"
    ? "Vous pouvez déclarer\u00a0: le reste peut attendre."
    : undefined;
}

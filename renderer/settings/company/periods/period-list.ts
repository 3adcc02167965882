/*
 * Turns raw period rows into what the settings show: groups by exercise, one-line descriptions,
 * and the reasons for which a period can or can't be closed. readPeriodRows comes first, as it
 * adds the flag that ties a period to its exercise and settles managed_externally, which canClose
 * and closeHint then rely on. Dates stay ISO strings, whose text order is their calendar order,
 * and bounds are inclusive.
 */
import type { PeriodPhase } from "../../../../platform/accounting/records/periods";
import { counted } from "../../../foundation/plural";
import { groupBy } from "../../../foundation/values";
import { formatDisplay } from "../../../tables/date-field/days";
import type { CountedPeriodRow } from "../../company-sql";
import {
  compareIsoAsc,
  containsPeriod,
  goesWithExercise,
  periodStateManagementLabel,
} from "./periods";

export interface SettingsPeriod extends CountedPeriodRow {
  readonly closable: boolean;
  readonly phase?: PeriodPhase | undefined;
  /** Whoever keeps its exercise keeps it too: there is nothing to choose. */
  readonly goesWithExercise: boolean;
}

/**
 * A row as it is read, before it has been compared with the exercises among the other rows.
 */
type PeriodRow = Omit<SettingsPeriod, "goesWithExercise">;

export const readPeriodRows = (rows: readonly PeriodRow[]): SettingsPeriod[] =>
  rows.map((period) => {
    // Looks through the rows as they came in, so the result doesn't depend on their order; a list
    // without the exercise can't tell that a period follows it.
    const followsExercise = goesWithExercise(period, rows);
    return {
      ...period,
      goesWithExercise: followsExercise,
      managed_externally: period.managed_externally || followsExercise,
    };
  });

/** Among periods that are due and begin on the same days. */
const typeOrder: Readonly<Record<string, number>> = {
  TVA: 0,
  IS_ACOMPTE: 1,
  IS_SOLDE: 2,
  EXERCICE: 3,
};

/** In the order in which they are to be declared. */
const comparePeriodsWithinExercise = (left: SettingsPeriod, right: SettingsPeriod) =>
  compareIsoAsc(left.due_date ?? left.end_date, right.due_date ?? right.end_date) ||
  compareIsoAsc(left.start_date, right.start_date) ||
  (typeOrder[left.type] ?? 0) - (typeOrder[right.type] ?? 0) ||
  left.label.localeCompare(right.label);

interface PeriodGroup {
  readonly title: string;
  readonly periods: readonly SettingsPeriod[];
}

/** Newest exercise first; periods outside of any stand before them, each on its own. */
export function groupPeriodsByExercise(periods: readonly SettingsPeriod[]): PeriodGroup[] {
  // filter gives a new array, so the sort leaves the caller's list untouched.
  const exercises = periods
    .filter(({ type }) => type === "EXERCICE")
    .sort((left, right) => compareIsoAsc(right.start_date, left.start_date));
  // An exercise belongs to itself and so lands in its own group. For the others the first match
  // wins, which is the newest exercise if several contain the period.
  const exerciseOf = (period: SettingsPeriod) =>
    period.type === "EXERCICE"
      ? period
      : exercises.find((exercise) => containsPeriod(exercise, period));

  // The id in the orphan key keeps two periods outside of any exercise from sharing a group.
  return [...groupBy(periods, (period) => exerciseOf(period)?.id ?? `orphan:${period.id}`).values()]
    .map((held) => {
      // All periods of a group share one exercise, so the first is enough to find it. An orphan
      // finds none, which leaves start undefined and gives the general title.
      const exercise = held[0] && exerciseOf(held[0]);
      return {
        start: exercise?.start_date,
        title: exercise?.label ?? "Périodes hors exercice",
        periods: held.sort(comparePeriodsWithinExercise),
      };
    })
    .sort(
      (left, right) =>
        compareIsoAsc(right.start, left.start) || left.title.localeCompare(right.title),
    );
}

/** What keeps entries out of a day: the exercise, if that is closed. */
export const closedPeriodOf = (periods: readonly SettingsPeriod[], day: string) =>
  periods
    .filter((one) => one.stage !== "open" && one.start_date <= day && day <= one.end_date)
    .sort((left, right) => Number(right.type === "EXERCICE") - Number(left.type === "EXERCICE"))[0];

/**
 * An array, so that it can be spread: a count of 0 adds no part and no stray separator, while 2
 * with "réouverture" adds "2 réouvertures".
 */
const some = (count: number, word: string) => (count > 0 ? [counted(count, word)] : []);

export const periodListDescription = (period: SettingsPeriod) =>
  [
    `${formatDisplay(period.start_date)} → ${formatDisplay(period.end_date)}`,
    periodStateManagementLabel(period),
    ...some(period.reopen_count, "réouverture"),
    ...some(period.blocking_count, "point"),
  ].join(" · ");

/**
 * Open points don't matter here: a closable period may still have some, and closeHint then says
 * that they stay visible.
 */
export const canClose = (period: SettingsPeriod) =>
  period.stage === "open" && !period.managed_externally && period.closable;

/**
 * A phase that isn't listed gives undefined and so no message, as with "ready_to_close".
 */
const missing: Readonly<Partial<Record<PeriodPhase, string>>> = {
  prerequisites_pending: "Des points sont à régler, puis une déclaration au moins à déposer",
  ready_to_declare: "Une déclaration au moins est à déposer ou à corriger",
  declared: "Des points sont à régler",
};

/** Why a period without open points can't be closed yet. */
export function missingForClosing({ blocking_count, closable, phase, end_date }: SettingsPeriod) {
  // Open points have a row of their own in the detail view, so this speaks only when there are
  // none to explain the delay.
  if (closable || blocking_count > 0 || !phase) return undefined;
  return phase === "in_progress"
    ? `La période court jusqu’au ${formatDisplay(end_date)}`
    : missing[phase];
}

/** Why a period can't be closed, or what stays when it is. */
export function closeHint(period: SettingsPeriod): string {
  // The first reason that applies is the one told. The empty string is left for a period that
  // canClose accepts and that has no open points, and the detail view then turns its tooltip off.
  if (period.stage !== "open") return "Déjà clôturée.";
  if (period.managed_externally) return "Période gérée ailleurs.";
  if (!period.closable) return "La période n'est pas encore clôturable.";
  return period.blocking_count > 0
    ? `Points actifs (${period.blocking_count}) — ils resteront visibles après clôture.`
    : "";
}

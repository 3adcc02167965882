/*
 * Turns raw rows into period options, joins a new load with the options already known and compares
 * two lists. The functions hold no state: the caller passes in the previous list and applies the
 * result, which says what to show, which periods vanished and whether the one worked on must be
 * given up.
 */
import { type Fields, isRecord, textOf, textOrNull } from "../../foundation/values";
import type { WorkContext } from "./work-context";

/** A period that a session may choose to work on. */
export interface WorkContextOption {
  readonly periodId: string;
  readonly label: string;
  readonly exerciseId: string | null;
  readonly exerciseLabel: string | null;
  /** "EXERCICE" for a whole fiscal year. */
  readonly periodType: string | null;
  readonly startDate: string | null;
  readonly endDate: string | null;
  readonly closedAt: string | null;
  readonly dueDate: string | null;
  readonly stage: "open" | "closed";
  readonly declarable: boolean;
  readonly closable: boolean;
  readonly phase: string | null;
}

/**
 * Only the exact stage "closed" closes a period; a missing or unknown one leaves it open. The
 * label falls back to the id.
 */
function toOption(row: Fields): WorkContextOption {
  const periodId = textOf(row.period_id);
  return {
    periodId,
    label: textOf(row.label, periodId),
    exerciseId: textOrNull(row.exercise_id),
    exerciseLabel: textOrNull(row.exercise_label),
    periodType: textOrNull(row.period_type),
    startDate: textOrNull(row.start_date),
    endDate: textOrNull(row.end_date),
    closedAt: textOrNull(row.closed_at),
    dueDate: textOrNull(row.due_date),
    stage: row.stage === "closed" ? "closed" : "open",
    declarable: Boolean(row.declarable),
    closable: Boolean(row.closable),
    phase: textOrNull(row.phase),
  };
}

/**
 * Rows without an id are dropped, as the id is what options are matched by later.
 */
export const toWorkContextOptions = (rows: readonly unknown[]): WorkContextOption[] =>
  rows
    .filter(isRecord)
    .map(toOption)
    .filter(({ periodId }) => periodId);

interface LoadedOptions {
  readonly previous: readonly WorkContextOption[];
  readonly loaded: readonly WorkContextOption[];
  readonly current: WorkContext;
  /** Whether the load asked for closed periods too. */
  readonly includeClosed: boolean;
}

/** Joins a load with what is known; one of open periods alone forgets no closed one. */
export function reconcileLoadedWorkContextOptions(input: LoadedOptions) {
  const { previous, loaded, current, includeClosed } = input;
  const ids = new Set(loaded.map(({ periodId }) => periodId));
  // A load with closed periods is complete, so nothing is carried over. Otherwise a closed period
  // stays unless the load brings it too, perhaps reopened: then the loaded one wins and no id
  // stands twice.
  const closed = includeClosed
    ? []
    : previous.filter(({ stage, periodId }) => stage === "closed" && !ids.has(periodId));
  const options = [...loaded, ...closed];
  // Must come before the removed ids are worked out, or each closed period kept here would be
  // reported as gone.
  for (const { periodId } of closed) ids.add(periodId);
  // The current period is reset only after a complete load, though `removedPeriodIds` may name it
  // after either kind.
  return {
    options,
    removedPeriodIds: new Set(
      previous.map(({ periodId }) => periodId).filter((periodId) => !ids.has(periodId)),
    ),
    shouldResetCurrent: includeClosed && current.kind === "period" && !ids.has(current.periodId),
  };
}

/**
 * Compares by `===`, which is enough because the fields are plain values. A missing right side
 * differs at once by its `periodId`.
 */
const sameOption = (left: WorkContextOption, right: WorkContextOption | undefined) =>
  (Object.keys(left) as (keyof WorkContextOption)[]).every(
    (field) => left[field] === right?.[field],
  );

/**
 * Order counts: the same periods in another order are a change.
 */
export const sameOptions = (
  left: readonly WorkContextOption[],
  right: readonly WorkContextOption[],
) =>
  left.length === right.length && left.every((option, index) => sameOption(option, right[index]));

import type { Day } from "../records/days";
import { isFormality } from "../records/declarations";
import type { PeriodPhase } from "../records/periods";

export interface ObligationState {
  readonly form_code: string;
  readonly due_date: Day;
  readonly status: "PENDING" | "FILED" | "LATE" | "EXEMPT";
  /** From this day on the form can be prepared. */
  readonly ready_on: Day;
  /**
   * It was filed, and its correction was not. After a mere reopening none is needed: once its period
   * closes it is what it was.
   */
  readonly to_correct?: boolean;
}

export interface PeriodState {
  readonly start_date: Day;
  readonly end_date: Day;
  readonly stage: "open" | "closed";
  /** Itself, or with the exercise that holds it. */
  readonly managed_externally: boolean;
  readonly obligations: readonly ObligationState[];
  /** Hard questions of the period itself, and what the books lack of its days. */
  readonly obstacles: number;
}

export interface PeriodStatus {
  readonly phase: PeriodPhase;
  readonly declarable: boolean;
  readonly closable: boolean;
  readonly due_date: Day | null;
}

/** Nothing is to be done for it now. */
export function isSettled({ status, to_correct }: ObligationState): boolean {
  return status === "EXEMPT" || (status === "FILED" && !to_correct);
}

/**
 * Whether its period may close as far as this form goes. Formalities don't change the accounts, and the court
 * takes closed ones.
 */
export function allowsClosing(obligation: ObligationState): boolean {
  return isFormality(obligation.form_code) || isSettled(obligation);
}

export function periodStatus(period: PeriodState, today: Day): PeriodStatus {
  const open = period.obligations.filter((obligation) => !isSettled(obligation));
  const settled = open.every(allowsClosing);
  const clean = period.obstacles === 0;
  const ended = period.end_date < today;
  const preparable =
    open.length > 0
      ? (settled && ended) || open.some(({ ready_on }) => ready_on <= today)
      : // What nobody owes is over with its days, what was filed may be so before.
        ended || period.obligations.some(({ status }) => status === "FILED");
  const active = period.stage === "open" && !period.managed_externally;
  return {
    phase: phaseOf(period, { settled, clean, preparable }),
    declarable: active && preparable && clean,
    closable: active && preparable && settled && clean,
    due_date: open.map(({ due_date }) => due_date).sort()[0] ?? null,
  };
}

function phaseOf(
  { stage, managed_externally }: PeriodState,
  state: { settled: boolean; clean: boolean; preparable: boolean },
): PeriodPhase {
  if (managed_externally) return "managed_externally";
  if (stage === "closed") return "closed";
  if (!state.preparable) return "in_progress";
  if (state.settled) return state.clean ? "ready_to_close" : "declared";
  return state.clean ? "ready_to_declare" : "prerequisites_pending";
}

/*
 * Builds the panel that stands where a plan has no actions to list. Loading wins over an error,
 * and only when neither holds does the calm "nothing to do" text appear. That text has two forms:
 * with a chosen period it names the period, its state and the ways on from it; without one it
 * speaks for all periods and counts the open ones.
 */
import { Match, Show, Switch } from "solid-js";
import { plainReason } from "../data/plain-reason";
import type { WorkContextOption } from "../data/work-context/options";
import { formatWorkflowPeriodDate } from "../data/workflow/deadlines";
import { counted } from "../foundation/plural";
import { PlaceState } from "../kit/place-state/place-state";
import { Spinner } from "../kit/spinner/spinner";
import { PeriodWays } from "./period-ways";

function stateOf({ stage, closedAt, dueDate, periodType }: WorkContextOption): string {
  // A closed period is told by its closing day, any other stage by its due day; an empty result
  // just drops the day part.
  const day = formatWorkflowPeriodDate(stage === "closed" ? closedAt : dueDate);
  // "Exercice" is masculine, "période" isn't.
  const ending = periodType === "EXERCICE" ? "" : "e";
  if (stage === "closed") return `clôturé${ending}${day ? ` le ${day}` : ""}`;
  return `ouvert${ending}${day ? ` · échéance ${day}` : ""}`;
}

/** What stands in place of a plan that is still read, can't be read, or holds nothing. */
export function EmptyPlan(props: {
  readonly isLoading: boolean;
  /**
   * Matched by truthiness, so an empty text counts as no error.
   */
  readonly error: string | undefined;
  readonly period: WorkContextOption | undefined;
  /**
   * Told only while no period is chosen.
   */
  readonly openPeriods: number;
}) {
  return (
    <Switch
      fallback={
        <PlaceState
          state="empty"
          title="Aucune action prioritaire"
          message={
            props.period
              ? "Cette période est à jour."
              : "Les périodes suivies sont à jour pour le moment."
          }
        >
          <small class="plan-empty-place">
            <Show
              when={props.period}
              fallback={`Toutes les périodes · ${counted(props.openPeriods, "période ouverte")}`}
            >
              {(period) => (
                <>
                  {period().label} · {stateOf(period())}
                </>
              )}
            </Show>
          </small>
          <Show when={props.period}>{(period) => <PeriodWays period={period()} />}</Show>
        </PlaceState>
      }
    >
      <Match when={props.isLoading}>
        <div class="plan-loading" role="status" aria-label="Chargement">
          <Spinner />
        </div>
      </Match>
      <Match when={props.error}>
        {(error) => (
          <PlaceState state="failed" title="Workflow indisponible" message={plainReason(error())} />
        )}
      </Match>
    </Switch>
  );
}

/*
 * Lists the visible actions of a plan, with a title, a summary and a deadline, and offers a button
 * on those that can be executed. Pressing it sends the action's prompt upwards through a callback;
 * nothing is carried out here. When the list is empty, the state of the workflow query tells
 * whether there is nothing to do, the plan is still loading or reading it failed.
 */
import { createMemo, For, Show } from "solid-js";
import type {
  ActionPlan,
  WorkflowAction,
} from "../../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../../data/context";
import { plainReason } from "../../data/plain-reason";
import {
  getVisibleWorkflowActions,
  getWorkflowActionDisplayTitle,
  getWorkflowActionDueDate,
  isWorkflowActionExecutable,
} from "../../data/workflow/actions";
import { GLOBAL_WORKFLOW_ID } from "../../data/workflow/snapshot";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { PlaceState, type PlaceStateProps } from "../../kit/place-state/place-state";
import { Deadline } from "../../workflow/deadline";

interface PlanScreenProps {
  /** None for the whole company. */
  readonly periodId: string | null;
  readonly actionPlan: ActionPlan | null;
  /**
   * Gets the action's own period where it has one, otherwise the period of this screen, which may
   * be null.
   */
  readonly onPromptAgent: (prompt: string, periodId: string | null) => void;
}

/** Names the period, which tells apart the same work of several ones. */
function summaryOf({ summary, business_scope: { label } }: WorkflowAction): string {
  // Without a label there is nothing to add, and a summary that already contains it would say it
  // twice.
  if (!label || summary.includes(label)) return summary;
  // Lowers the first capital only before a small letter or a ’, so acronyms survive. With the
  // label "Mars", "Déclarer la TVA" becomes "Mars : déclarer la TVA", while "TVA à déclarer" keeps
  // its capitals.
  const sentence = summary.replace(/^\p{Lu}(?=[\p{Ll}’])/u, (first) => first.toLowerCase());
  return `${label} : ${sentence}`;
}

/** What there is to do, each with a way to have the agent do it. */
export function PlanFacts(props: PlanScreenProps) {
  const { workContextOptions, queryState } = useDatabase();
  const actions = createMemo(() =>
    getVisibleWorkflowActions(props.actionPlan, workContextOptions()),
  );
  // The key has to match the one the workflow is queried under, or neither loading nor errors
  // would be seen here; a null period stands under the global id.
  const reading = () => queryState(["workflow", props.periodId ?? GLOBAL_WORKFLOW_ID]);
  // Used when no action is visible. The plan is checked first: once there is one, an empty list
  // means no work, whatever the query says.
  const missing = (): PlaceStateProps => {
    if (props.actionPlan) return { state: "empty", message: "Rien à faire pour le moment." };
    const error = reading()?.error;
    if (!error) return { state: "waiting", message: "Chargement..." };
    return { state: "failed", title: "Actions illisibles", message: plainReason(error) };
  };
  return (
    <Show when={actions().length > 0} fallback={<PlaceState {...missing()} />}>
      <ul data-slot="fact-list">
        <For each={actions()}>
          {(action) => (
            <li>
              <span data-slot="fact-text">
                {getWorkflowActionDisplayTitle(action)}
                <small>{summaryOf(action)}</small>
                <Deadline day={getWorkflowActionDueDate(action, workContextOptions())} />
              </span>
              <Show when={isWorkflowActionExecutable(action)}>
                <TolvoButton
                  size="small"
                  onClick={() =>
                    props.onPromptAgent(
                      action.execution.prompt,
                      action.execution.period_id ?? props.periodId,
                    )
                  }
                >
                  Demander
                </TolvoButton>
              </Show>
            </li>
          )}
        </For>
      </ul>
    </Show>
  );
}

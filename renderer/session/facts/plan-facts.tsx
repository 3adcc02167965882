import { createMemo, For, Show } from "solid-js";
import type { ActionPlan } from "../../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../../data/context";
import {
  getVisibleWorkflowActions,
  getWorkflowActionDisplayTitle,
  getWorkflowActionDueDate,
  isWorkflowActionExecutable,
} from "../../data/workflow/actions";
import { getWorkflowDeadlinePresentation } from "../../data/workflow/deadlines";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { PlaceState } from "../../kit/place-state/place-state";

export interface PlanScreenProps {
  /** None for the whole company. */
  readonly periodId: string | null;
  /** None until it is read. */
  readonly actionPlan: ActionPlan | null;
  readonly onPromptAgent: (prompt: string, periodId: string | null) => void;
}

/** What there is to do, each with a way to have the agent do it. */
export function PlanFacts(props: PlanScreenProps) {
  const { workContextOptions } = useDatabase();
  const actions = createMemo(() =>
    getVisibleWorkflowActions(props.actionPlan, workContextOptions()),
  );
  return (
    <Show
      when={actions().length > 0}
      fallback={
        <PlaceState
          state={props.actionPlan ? "empty" : "waiting"}
          message={props.actionPlan ? "Rien à faire pour le moment." : "Chargement..."}
        />
      }
    >
      <ul data-slot="fact-list">
        <For each={actions()}>
          {(action) => (
            <li>
              <span data-slot="fact-text">
                {getWorkflowActionDisplayTitle(action)}
                <small>{action.summary}</small>
              </span>
              <span data-slot="fact-end">
                {
                  getWorkflowDeadlinePresentation(
                    getWorkflowActionDueDate(action, workContextOptions()),
                  ).label
                }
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

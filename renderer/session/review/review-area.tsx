import { createMemo, For, Match, Switch } from "solid-js";
import { useUndoChange } from "../../activity/undo-change";
import { agentWork } from "../agent/agent-work";
import { createSessionChanges } from "../agent/session-changes";
import { collectAgentViews } from "../agent/views";
import { useSessionDesk } from "../desk";
import { screens } from "../side-panel/screens";
import { AgentViews } from "./agent-views";
import type { ActivityTab } from "./target";
import "./review-area.css";

const tabs: readonly (readonly [ActivityTab, string])[] = [
  ["actions", "Actions"],
  ["declarations", "Déclarations"],
  ["modifications", "Modifications"],
  ["views", "Vues"],
];

function Changes() {
  const { shown, calls } = useSessionDesk();
  const undoChange = useUndoChange();
  const changes = createSessionChanges(shown, calls);
  return <screens.changes calls={changes()} onUndo={undoChange} />;
}

/** What there is to do in the session's scope, and what the agent has done and shown. */
export function ReviewArea() {
  const { shown, review, calls, workflow, askAgent, openTab } = useSessionDesk();
  const views = createMemo(() => collectAgentViews(calls()).filter((view) => view.shown));
  const offered = () =>
    // A sub-agent's session has no scope of its own.
    shown.isChild()
      ? tabs.filter(([tab]) => tab === "modifications")
      : tabs.filter(([tab]) => tab !== "views" || views().length > 0);
  const current = () => {
    const names = offered().map(([tab]) => tab);
    return names.includes(review.activityTab()) ? review.activityTab() : names[0];
  };

  return (
    <div data-component="review-area" lang="fr">
      <div class="tolvo-canon-tabbar" role="tablist">
        <For each={offered()}>
          {([tab, label]) => (
            <button
              type="button"
              role="tab"
              class="tolvo-canon-tab"
              aria-selected={current() === tab}
              data-active={current() === tab ? "true" : undefined}
              onClick={() => review.setActivityTab(tab)}
            >
              {label}
            </button>
          )}
        </For>
      </div>
      <div data-slot="review-body" role="tabpanel">
        <Switch>
          <Match when={current() === "actions"}>
            <screens.plan
              periodId={workflow.panelPeriodId()}
              actionPlan={workflow.activeActionPlan()}
              planProjection={workflow.activePlanProjection()}
              mode={review.planMode()}
              onMode={review.setPlanMode}
              highlighted={workflow.resolved.highlightedKey()}
              agentWork={agentWork(calls())}
              onPromptAgent={(prompt, periodId) => void askAgent(prompt, periodId)}
            />
          </Match>
          <Match when={current() === "declarations"}>
            <screens.declarations
              periodId={workflow.panelPeriodId()}
              desk={review.declarations}
              openTab={openTab}
              onOpenActions={() => review.setActivityTab("actions")}
            />
          </Match>
          <Match when={current() === "modifications"}>
            <Changes />
          </Match>
          <Match when={current() === "views"}>
            <AgentViews />
          </Match>
        </Switch>
      </div>
    </div>
  );
}

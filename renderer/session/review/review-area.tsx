import { createMemo, For, Match, Show, Switch } from "solid-js";
import { useUndoChange } from "../../activity/undo-change";
import { resolveCurrentStep, type ViewStepSnapshot } from "../../data/agent-views";
import { PlaceState } from "../../kit/place-state/place-state";
import { collectAgentViews } from "../agent/views";
import { useSessionDesk } from "../desk";
import { FactSheet } from "../facts/fact-sheet";
import { ViewFacts } from "../facts/view-facts";
import { PieceTab } from "../side-panel/piece-tab";
import { screens } from "../side-panel/screens";
import type { ActivityTab } from "./target";
import "./review-area.css";

const tabs: readonly (readonly [ActivityTab, string])[] = [
  ["actions", "Actions"],
  ["declarations", "Déclarations"],
  ["modifications", "Modifications"],
  ["views", "Vues"],
];

/** What there is to do in the session's scope, and what the agent has done and shown. */
export function ReviewArea() {
  const { shown, review, calls, scope, workflow, askAgent, openTab } = useSessionDesk();
  const undoChange = useUndoChange();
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
  const inventory = () =>
    (scope.viewMode() === "global" ? workflow.company() : workflow.period()).inventory;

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
              onPromptAgent={(prompt, periodId) => void askAgent(prompt, periodId)}
            />
          </Match>
          <Match when={current() === "declarations"}>
            <screens.declarations
              inventory={inventory()}
              actionPlan={workflow.activeActionPlan()}
              focus={review.declarationFocus()}
              openTab={openTab}
            />
          </Match>
          <Match when={current() === "modifications"}>
            <screens.changes calls={calls()} onUndo={undoChange} />
          </Match>
          <Match when={current() === "views"}>
            <AgentViews />
          </Match>
        </Switch>
      </div>
    </div>
  );
}

/** The agent may have read the beginning alone. */
const extentOf = ({ rows, total, hasMore }: ViewStepSnapshot) =>
  hasMore && total ? `Les ${rows.length} premières lignes sur ${total}` : undefined;

/** The views that the agent opened; the last one it showed comes first. */
function AgentViews() {
  const { calls, review } = useSessionDesk();
  const views = createMemo(() => collectAgentViews(calls(), true).filter((view) => view.shown));
  const target = () => {
    const wanted = review.target();
    return wanted?.kind === "view" ? wanted : undefined;
  };
  const view = () => views().find(({ id }) => id === target()?.viewId) ?? views().at(-1);
  const step = () => {
    const shown = view();
    if (!shown) return undefined;
    const stepId = target()?.stepId;
    return resolveCurrentStep(shown, stepId ? { stepId, atCount: shown.steps.length } : null);
  };
  return (
    <>
      <Show when={views().length > 1}>
        <div data-slot="agent-views">
          <For each={views()}>
            {({ id, label }) => (
              <button
                type="button"
                class="tolvo-canon-btn"
                data-size="compact"
                data-variant={view()?.id === id ? "secondary" : "ghost"}
                aria-pressed={view()?.id === id}
                onClick={() => review.show({ kind: "view", viewId: id })}
              >
                {label}
              </button>
            )}
          </For>
        </div>
      </Show>
      <Show when={step()} keyed>
        {({ params, snapshot, label }) => (
          <Switch fallback={<PlaceState state="empty" message="Aucune donnée" />}>
            <Match when={params.doc_id}>
              {(docId) => <PieceTab docId={String(docId())} onDeleted={() => {}} />}
            </Match>
            <Match when={snapshot}>
              {(table) => (
                <div data-component="view-facts">
                  <FactSheet title={view()?.label ?? ""} note={extentOf(table()) ?? label} />
                  <ViewFacts columns={table().columns} rows={table().rows} />
                </div>
              )}
            </Match>
          </Switch>
        )}
      </Show>
    </>
  );
}

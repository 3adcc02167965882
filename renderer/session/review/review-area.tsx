/*
 * Lays out the review as a row of tabs over one body, with the timeline of the agent's staged work
 * beneath. All its state comes from the session's desk: calls give the views, the workflow gives
 * plan and returns, and recorded activity gives the list of changes. From these it works out which
 * tabs to offer, then which is current, and the body draws that one alone. The user's chosen tab
 * lives in the review, not here, so other code can change it too.
 */
import { createEffect, createMemo, For, Match, on, onCleanup, Show, Switch } from "solid-js";
import { ActivityList } from "../../activity/list/activity-list";
import { createTakeBack } from "../../activity/list/take-back";
import { agentPhase } from "../../activity/projection/entries";
import { ProjectionTimeline } from "../../activity/projection/timeline";
import { keepFocus } from "../../document/keep-focus";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { OutlineIconName } from "../../kit/icons/outline-icons";
import { agentWork } from "../agent/agent-work";
import { collectAgentViews } from "../agent/views";
import { useSessionDesk } from "../desk";
import { screens } from "../side-panel/screens";
import { AgentViews } from "./agent-views";
import { createPulse } from "./pulse";
import type { ActivityTab } from "./target";
import "./review-area.css";

interface TabFace {
  readonly id: ActivityTab;
  readonly label: string;
  readonly icon: OutlineIconName;
}

/**
 * The order counts twice: the first tab on offer is the one shown when the chosen tab is not
 * available, and the arrow keys follow the same row.
 */
const tabs: readonly TabFace[] = [
  { id: "actions", label: "À faire", icon: "list-todo" },
  { id: "declarations", label: "Déclarations", icon: "notebook-pen" },
  { id: "modifications", label: "Activité", icon: "database" },
  { id: "views", label: "Vues", icon: "eye" },
];

/** What there is to do in the session's scope, and what the agent has done and shown. */
export function ReviewArea() {
  const desk = useSessionDesk();
  const { shown, review, calls, scope, workflow, activity, projection, askAgent, openTab } = desk;
  // A view marked as shown gets in, and so does one that the projection is replaying, even if it
  // was not marked. Without a projection the comparison is with undefined and adds nothing.
  const views = createMemo(() =>
    collectAgentViews(calls()).filter(
      ({ id, shown }) => shown || id === projection?.replayedView(),
    ),
  );
  const eventCount = () => activity.events().length;
  const pulse = createPulse();
  // The first run has no earlier count, so events already there on opening cause no pulse. After
  // that only growth does: 3 to 5 pulses, 5 to 4 does not.
  createEffect(
    on(eventCount, (now, before) => before !== undefined && now > before && pulse.start()),
  );

  const isGlobal = () => scope.viewMode() === "global";
  const inventory = () => (isGlobal() ? workflow.company() : workflow.period()).inventory;
  // The company-wide scope offers returns regardless of what the inventory holds. A single period
  // needs an obligation, a declaration or the mark that it is declarable; an inventory not there
  // yet counts as two empty lists.
  const hasReturns = () => {
    const { obligations = [], declarations = [] } = inventory() ?? {};
    const isDeclarable = workflow.period().periodStatus?.declarable;
    return isGlobal() || obligations.length + declarations.length > 0 || isDeclarable;
  };
  // What is to do is on offer in every session but a sub-agent's, so the row is never empty there.
  // The activity tab needs at least one event and the views tab at least one view.
  const offered = () =>
    tabs.filter(({ id }) => {
      // A sub-agent's session has no scope of its own.
      if (shown.isChild()) return id === "modifications";
      if (id === "declarations") return hasReturns();
      if (id === "modifications") return eventCount() > 0;
      return id === "actions" || views().length > 0;
    });
  // Zero means that no number is drawn. A single view therefore goes without one, while two show
  // (2); activity shows its count from the first event.
  const countOf = (tab: ActivityTab) => {
    if (tab === "modifications") return eventCount();
    return tab === "views" && views().length > 1 ? views().length : 0;
  };
  // The stored choice is left as it is when its tab is not on offer, and takes effect again once
  // the tab returns. A sub-agent's session, for instance, offers only "modifications", so that is
  // current even if "actions" is stored.
  const current = () => {
    const names = offered().map(({ id }) => id);
    return names.includes(review.activityTab()) ? review.activityTab() : names[0];
  };
  // Whether the activity list is in front is passed as a function, so it can be asked again as the
  // tab changes.
  const takeBack = createTakeBack(activity, () => current() === "modifications");

  function choose(id: ActivityTab) {
    // Pressed again, it leads from one return back to all of them.
    if (id === "declarations" && current() === id) {
      // The test is against the tab on screen, not the stored one, so a first press from another
      // tab leaves the open return alone.
      review.declarations.show(workflow.panelPeriodId());
    }
    review.setActivityTab(id);
  }

  /** The tabs are one stop of the Tab key; arrow keys lead from one to the next. */
  function onTabKey(event: KeyboardEvent & { currentTarget: HTMLElement }) {
    // Other keys give undefined and keep their usual effect, Tab and Enter among them.
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!step) return;
    event.preventDefault();
    // Read from the page at each press, since the tabs on offer come and go.
    const faces = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
    // Wraps at both ends. With four tabs, left from the first gives -1 % 4 = -1, which at() takes
    // as the last; right from the last gives 4 % 4 = 0. Focus moves but the body does not change
    // until the tab is pressed.
    faces.at((faces.indexOf(event.target as HTMLElement) + step) % faces.length)?.focus();
  }

  // Leaving a tab disposes of its screen, so whatever must survive the change has to be kept
  // outside it. The timeline stands beside the body and stays through changes of tab; it is drawn
  // once there is a projection with at least one entry in its log. What keepFocus returns is run
  // when the area is taken down.
  return (
    <div data-component="review-area" lang="fr">
      <div class="tolvo-canon-tabbar" role="tablist" aria-label="Activité" onKeyDown={onTabKey}>
        <For each={offered()}>
          {({ id, label, icon }) => (
            <button
              type="button"
              role="tab"
              class="tolvo-canon-tab"
              aria-selected={current() === id}
              tabIndex={current() === id ? 0 : -1}
              data-pulse={id === "modifications" && pulse.isOn() ? "true" : undefined}
              onClick={() => choose(id)}
            >
              <OutlineIcon name={icon} size={14} />
              {label}
              <Show when={countOf(id)}>
                {(count) => <span class="tolvo-canon-tab-count">({count()})</span>}
              </Show>
            </button>
          )}
        </For>
      </div>
      <div ref={(body) => onCleanup(keepFocus(body))} data-slot="review-body" role="tabpanel">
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
            <ActivityList episodes={activity.episodes()} takeBack={takeBack} />
          </Match>
          <Match when={current() === "views"}>
            <AgentViews />
          </Match>
        </Switch>
      </div>
      <Show when={projection && projection.log().length > 0 && projection}>
        {(staged) => (
          <ProjectionTimeline
            entries={staged().log()}
            position={staged().position()}
            phase={agentPhase(staged().log())}
            onScrub={staged().scrub}
            onLive={staged().goLive}
            onUndo={(entry) => void staged().undo(entry)}
            isUndone={activity.isUndone}
            undoing={staged().undoing()}
          />
        )}
      </Show>
    </div>
  );
}

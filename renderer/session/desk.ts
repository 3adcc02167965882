/*
 * Builds the object that the session's screens share and starts the work that goes on without
 * them. init wires it in order of need: the shown session, docks and panes, then the agent's calls
 * and what is derived from them, then the openers and what acts through them. Accessors such as
 * docks.blocked and calls are handed on uncalled, so their readers follow later changes. The two
 * helpers below gather the commands and bring the keyboard focus back to the prompt.
 */
import { createEffect, createMemo, on, onCleanup, onMount } from "solid-js";
import { createActivity } from "../activity/activity";
import { isAgentActivityEnabled } from "../activity/projection/switch";
import { useDatabase } from "../data/context";
import { createSessionWorkflow } from "../data/workflow/session-workflow";
import { useCommand } from "../foundation/commands/context";
import type { CommandOption } from "../foundation/commands/registry";
import { announce, listen } from "../foundation/window-events";
import { createSimpleContext } from "../kit/context";
import { createSessionComposerState } from "../timeline/docks/composer-state";
import { createTimelineScroll } from "../timeline/scroll/timeline-scroll";
import { createAgentCalls, tellsWorkflowEffects } from "./agent/calls";
import { actOnAgentCalls, showAgentWork } from "./agent/follow-agent";
import { createHandsFree } from "./agent/hands-free";
import { tellRequestsOutOfSight } from "./agent/out-of-sight";
import { createSessionChanges } from "./agent/session-changes";
import { collectAgentViews } from "./agent/views";
import { createAgentRequests } from "./ask-agent";
import { agentCommands } from "./commands/agent";
import { conversationCommands } from "./commands/conversation";
import { panelCommands } from "./commands/panel";
import { followCompany } from "./company";
import { createCompanyDock } from "./company-dock";
import { createFollowups } from "./conversation/followups";
import { createMessageWays } from "./conversation/messages";
import { createRollback } from "./conversation/rollback";
import { countWorkLeft } from "./conversation/work-left";
import { typeIntoPrompt } from "./keyboard";
import { loadShownSession, refreshTodos } from "./load-session";
import {
  restoreModelChoice,
  takeLeftAnswersAlong,
  takePromptFromAddress,
  takeTabsAlong,
} from "./new-draft";
import { createPromptInjection } from "./openers/inject-prompt";
import { createReviewOpeners } from "./openers/open-review";
import { createTabOpeners } from "./openers/open-tab";
import { createParentSession } from "./openers/parent-session";
import { answerRequests } from "./openers/requests";
import { createPanes } from "./panes";
import { createAgentProjection } from "./projection/projection";
import { useQuickOpen } from "./quick-open/quick-open";
import { createHiddenView } from "./review/hidden-view";
import { createReviewState } from "./review/review-state";
import { createSessionScope } from "./scope/session-scope";
import { createShownSession } from "./shown-session";
import { createPanelTabs } from "./side-panel/panel-tabs";

/**
 * Everything that a session's screens share, and all that the page does by itself. It stays while the
 * route goes from one session of the company to another.
 */
export const { provider: SessionDeskProvider, use: useSessionDesk } = createSimpleContext({
  name: "SessionDesk",
  gate: false,
  // Has to stay synchronous: the effects, memos and cleanups made here belong to the reactive
  // owner that is current during the call, and Solid no longer has that owner after an await.
  init: () => {
    const database = useDatabase();
    const shown = createShownSession();
    const docks = createSessionComposerState();
    const panelTabs = createPanelTabs(shown);
    const panes = createPanes(shown, panelTabs, docks.blocked);
    tellRequestsOutOfSight(docks, panes);
    const prompt = createPromptFocus(shown.id, docks.blocked);

    takePromptFromAddress(shown);
    takeTabsAlong(shown);
    takeLeftAnswersAlong();

    const calls = createAgentCalls(shown);
    const changes = createSessionChanges(shown, calls);
    const activity = createActivity(changes);
    const review = createReviewState(shown);
    const isReviewInFront = () => panelTabs.activeTab() === "review";
    const scope = createSessionScope(shown, followCompany());
    /** The plan takes the place of a section that was open in another session, and is empty in this one. */
    const showsPlan = createMemo(() => {
      // With "modifications" the plan shows when there are no events, with "views" when no
      // collected view is shown, and with any other value in every case. Two views that both have
      // shown false thus give the plan; three events under "modifications" do not.
      const tab = review.activityTab();
      if (tab === "modifications") return activity.events().length === 0;
      return tab !== "views" || !collectAgentViews(calls()).some((view) => view.shown);
    });
    // The two accessors come after the spread, so they win over members of the same name in scope.
    const workflow = createSessionWorkflow(database, {
      ...scope,
      activeReviewTarget: () => (scope.isCompanySession() && showsPlan() ? "__workflow__" : null),
      latestWorkflowEffects: () => tellsWorkflowEffects(calls(), scope.selectedPeriodId()),
    });

    // One function for the tab openers, the review openers and the answered requests, so all three
    // hand over to a parent session in the same way.
    const handToParent = createParentSession(shown);
    const tabs = createTabOpeners(shown, panes, handToParent);
    const quickOpen = useQuickOpen(panelTabs, tabs.openTab);
    const reviews = createReviewOpeners({ shown, panes, review, scope, handToParent });
    const requests = createAgentRequests();

    const scroll = createTimelineScroll();
    /** What was just asked, and its answer. */
    const showEnd = () => {
      panes.showConversation();
      scroll.resume();
    };
    const askAgent = createPromptInjection({ shown, scope, requests, showEnd });
    const messages = createMessageWays(shown, scroll);
    // Rollback gets goOn, not focus: it may pick up a focus that was lost, but not take it from a
    // field in use.
    const rollback = createRollback(shown, prompt.goOn);
    const followups = createFollowups(shown, docks.blocked, showEnd);
    const companyDock = createCompanyDock({
      shown,
      panes,
      review,
      workflow,
      activity,
      openers: reviews,
    });

    restoreModelChoice(shown);
    loadShownSession(shown);
    refreshTodos(shown, docks.blocked);
    // The switch is read once, here. A later change of it does not reach this desk, because both
    // branches below test the constant and not the switch.
    const projection = isAgentActivityEnabled()
      ? createAgentProjection({ shown, calls, review, workflow, openers: reviews })
      : undefined;
    // Used for the agent's calls alone. The screens get the openDeclarations of reviews, through
    // the spread in the returned object.
    const openDeclarations = projection
      ? (periodId: string | null, formCode: string | null) =>
          projection.project({ kind: "declarations", periodId, formCode })
      : reviews.openDeclarations;
    const handsFree = createHandsFree();
    // An act of the agent passes two gates: handsFree gets it first, and what it runs goes through
    // panes.openUnasked, so both have a say before a panel opens unasked.
    const whenFree = (act: () => void) => handsFree(() => panes.openUnasked(act));
    const { loadDocument } = database;
    actOnAgentCalls({ shown, calls, scope, loadDocument, openDeclarations, whenFree });
    // Either the projection or this shows the agent's work. Running both would have two parts
    // steer the same review state.
    if (!projection) showAgentWork({ shown, calls, scope, review, whenFree });
    answerRequests({ shown, scope, tabs, review: reviews, handToParent, askAgent });
    typeIntoPrompt(prompt.focus, docks.blocked, panes.isPanelAlone);
    registerCommands([
      conversationCommands(shown, messages, rollback, prompt.focus),
      panelCommands(
        shown,
        panes,
        panelTabs,
        () => quickOpen("all"),
        () => {
          panes.showConversation();
          prompt.focus();
        },
      ),
      agentCommands(),
    ]);
    // Solid runs this after the first render, so it is told once the screens below have been set
    // up, not while init is still wiring.
    onMount(() => announce("tolvo-route-content-ready"));

    return {
      shown,
      panes,
      panelTabs,
      prompt,
      calls,
      activity,
      review,
      hidesAgentView: createHiddenView(shown, calls, isReviewInFront),
      /** Only where the agent's work is staged. */
      projection,
      scope,
      workflow,
      ...tabs,
      searchFiles: () => quickOpen("files"),
      ...reviews,
      requests,
      askAgent,
      docks,
      scroll,
      showEnd,
      messages,
      rollback,
      followups,
      workLeft: createMemo(() => countWorkLeft(shown, changes(), activity)),
      companyDock,
    };
  },
});

/**
 * The groups are called inside the registered callback, so the options are built anew at each call
 * and can follow the current state. Their order is kept: groups of three, two and one options give
 * one list of six.
 */
function registerCommands(groups: readonly (() => CommandOption[])[]) {
  useCommand().register("session", () => groups.flatMap((group) => group()));
}

function createPromptFocus(sessionID: () => string | undefined, isBlocked: () => boolean) {
  let field: HTMLElement | undefined;
  // Does nothing until ref has handed over the field.
  const focus = () => field?.focus();
  /** The focus has gone with what was answered or taken away: one writes on in the prompt. */
  const goOn = () =>
    requestAnimationFrame(() => {
      // The body is the active element when nothing holds the focus. The test waits for the next
      // frame, because an element about to be removed may still hold it now.
      if (document.activeElement === document.body) focus();
    });
  // Whoever opens a conversation means to write in it.
  onCleanup(listen("tolvo-show-conversation", () => void requestAnimationFrame(focus)));
  // Runs at the start and whenever the session's id changes. With a session, only a lost focus is
  // picked up; without one, the prompt takes the focus from whatever has it, except from an open
  // menu.
  createEffect(() => {
    if (sessionID()) return void goOn();
    requestAnimationFrame(() => {
      // On a busy machine a menu may have been opened before the page was there.
      if (!document.activeElement?.closest("[role=menu]:not([data-closed])")) focus();
    });
  });
  // Acts when the block ends: true does nothing, false calls goOn. Through defer the first value
  // is skipped, as the effect above already sees to the start.
  createEffect(on(isBlocked, (isNow) => isNow || goOn(), { defer: true }));
  return {
    focus,
    goOn,
    ref: (element: HTMLElement) => {
      field = element;
      // The window has just begun, or changed its company.
      goOn();
    },
  };
}

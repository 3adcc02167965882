/*
 * Draws the side panel while it is open: the review area alone for a child session, else a strip
 * of tabs with their screens. OpenPanel derives the list of visited tabs from the open ones and
 * the active one. A screen is mounted on the first visit and then kept, hidden or shown, until its
 * tab closes. After a change of session the screens wait for a paint, and when a visited tab or
 * the context closes, the focus is sent back.
 */
import {
  createComputed,
  createEffect,
  createMemo,
  createSignal,
  For,
  on,
  Show,
  Suspense,
} from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { sameList } from "../../foundation/values";
import { PlaceState } from "../../kit/place-state/place-state";
import { Tabs } from "../../kit/tabs/tabs";
import { returnIntoPanel } from "../../layout/panel-focus";
import { afterPaint } from "../../sync/root/after-paint";
import { SessionContextTab } from "../../timeline/context/context-tab";
import { useSessionDesk } from "../desk";
import { ReviewArea } from "../review/review-area";
import type { ShownSession } from "../shown-session";
import type { OpenTab } from "./panel-tabs";
import { TabScreen, useTabKinds } from "./tab-kinds";
import { TabStrip } from "./tab-strip";
import "./side-panel.css";

/** Beside the conversation: what was done to the books, and everything that was opened. */
export function SessionSidePanel() {
  const { t } = useLanguage();
  const { shown, panes } = useSessionDesk();
  return (
    <aside
      id="review-panel"
      aria-label={t("session.panel.reviewAndFiles")}
      aria-hidden={!panes.isPanelOpen()}
      inert={!panes.isPanelOpen()}
    >
      <Show when={panes.isPanelOpen()}>
        <Show when={!shown.isChild()} fallback={<ReviewArea />}>
          <OpenPanel />
        </Show>
      </Show>
    </aside>
  );
}

/** False for a moment after a change of session: the conversation is on screen first. */
function drawnAfterConversation({ sessionKey }: ShownSession) {
  // Starts true, and defer skips the first run, so a panel that was just made draws without
  // waiting.
  const [isDrawn, setDrawn] = createSignal(true);
  createComputed(
    on(
      sessionKey,
      async (session) => {
        setDrawn(false);
        await afterPaint();
        // If the session changed again during the wait, that change has a run of its own; this one
        // must not bring the screens back too early.
        if (session === sessionKey()) setDrawn(true);
      },
      { defer: true },
    ),
  );
  return isDrawn;
}

function OpenPanel() {
  const { t } = useLanguage();
  const { shown, panelTabs } = useSessionDesk();
  const kindOf = useTabKinds();
  const isDrawn = drawnAfterConversation(shown);
  /** A tab's screen is made when it is first shown, and stays as it was left until the tab is closed. */
  const visited = createMemo<readonly OpenTab[]>(
    (before) => {
      const opened = panelTabs.openedTabs();
      const kept = before.filter((tab) => opened.includes(tab.id()));
      const id = panelTabs.activeFileTab();
      // tabOf makes an OpenTab for an id it doesn't have, so a closed tab must be ruled out first.
      const active = id && opened.includes(id) ? panelTabs.tabOf(id) : undefined;
      // A tab visited for the first time goes to the end; the order here is that of the first
      // visits, not of the strip.
      return active && !kept.includes(active) ? [...kept, active] : kept;
    },
    [],
    { equals: sameList },
  );
  const closable = () => [...visited(), ...(panelTabs.contextOpen() ? ["context"] : [])];
  createEffect(
    on([closable, shown.sessionKey], ([now, session], before) => {
      // Lists of different sessions aren't compared, as tabs that go with their session weren't
      // closed. From [a, b] to [a], b is missing and the focus returns; from [a] to [a, b],
      // nothing is. On the first run before is undefined, which counts as nothing closed.
      const isClosed = before?.[1] === session && before[0].some((tab) => !now.includes(tab));
      if (isClosed) void returnIntoPanel();
    }),
  );
  return (
    <Tabs data-tolvo-tabs="session-top" value={panelTabs.activeTab()}>
      <TabStrip listed={panelTabs.openedTabs()} faceOf={(id) => kindOf(id)?.face()} />
      <Show when={isDrawn()}>
        <Tabs.Content value="review">
          <ReviewArea />
        </Tabs.Content>
        <Show when={panelTabs.contextOpen()}>
          <Tabs.Content value="context">
            <SessionContextTab />
          </Tabs.Content>
        </Show>
        <For each={visited()}>
          {(tab) => (
            <Tabs.Content value={tab.id()} forceMount>
              {/* Without this, the conversation would leave the page too while a viewer loads. */}
              <Suspense
                fallback={<PlaceState state="waiting" message={`${t("common.loading")}...`} />}
              >
                <TabScreen tab={tab} />
              </Suspense>
            </Tabs.Content>
          )}
        </For>
      </Show>
    </Tabs>
  );
}

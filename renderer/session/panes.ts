import { batch, createComputed, createEffect, createSignal, on, onCleanup } from "solid-js";
import { useLanguage } from "../foundation/language/context";
import { listen } from "../foundation/window-events";
import { useDialog } from "../kit/dialog/stack";
import { showToast } from "../kit/toast/toast";
import { useLayout } from "../state/layout/context";
import { createSizing } from "../state/tabs/sizing";
import type { ShownSession } from "./shown-session";
import type { PanelTabs, TabContent } from "./side-panel/panel-tabs";

const wide = matchMedia("(min-width: 768px)");

/** What the conversation takes beside a tab: a page needs to be read, a table to show its columns. */
const beside: Readonly<Record<TabContent, string>> = { piece: "0px", table: "40%" };

/** The conversation and the side panel. Where only one of them is shown, the other stays as it was left. */
export function createPanes(
  shown: ShownSession,
  panelTabs: PanelTabs,
  /** The agent asks something in the conversation. */
  isAsked: () => boolean,
) {
  const layout = useLayout();
  const dialog = useDialog();
  const { t } = useLanguage();
  const sizing = createSizing();
  const [isWide, setWide] = createSignal(wide.matches);
  const [narrowPane, showInNarrow] = createSignal<"session" | "changes">("session");
  const { reviewPanel } = shown.view();
  /** The prompt gets the focus by itself: only its text says that somebody is writing. */
  const isWriting = () => {
    const field = document.activeElement?.closest('[data-slot="session-column"] *');
    return Boolean(field?.textContent?.trim());
  };
  /** Zooming in can make the window narrow: what the user looks at stays, the other pane goes. */
  const onWidth = () =>
    batch(() => {
      const isPanelMeant = reviewPanel.opened() && !isAsked() && !isWriting();
      if (!wide.matches) showInNarrow(isPanelMeant ? "changes" : "session");
      setWide(wide.matches);
    });
  wide.addEventListener("change", onWidth);
  onCleanup(() => wide.removeEventListener("change", onWidth));

  const isPanelOpen = () =>
    isWide() ? shown.isChild() || reviewPanel.opened() : narrowPane() === "changes";
  const isPanelAlone = () =>
    isPanelOpen() && (!isWide() || (!shown.isChild() && panelTabs.isActiveWhole()));

  function showConversation() {
    showInNarrow("session");
    panelTabs.shareRoom();
  }
  createEffect(on(shown.sessionKey, showConversation, { defer: true }));
  onCleanup(listen("tolvo-show-conversation", showConversation));

  createEffect(() => {
    if (!isWide() || !isPanelAlone()) return;
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.defaultPrevented || dialog.active) return;
      panelTabs.shareRoom();
    };
    window.addEventListener("keydown", onKey);
    onCleanup(() => window.removeEventListener("keydown", onKey));
  });

  // The panel opens at once: only dragging and other changes of width are animated.
  const [snaps, setSnaps] = createSignal(false);
  let frame = 0;
  createComputed(
    on(
      [isPanelOpen, isPanelAlone],
      () => {
        cancelAnimationFrame(frame);
        setSnaps(true);
        frame = requestAnimationFrame(() => setSnaps(false));
      },
      { defer: true },
    ),
  );
  onCleanup(() => cancelAnimationFrame(frame));

  let isUnasked = false;
  function openPanel() {
    if (!reviewPanel.opened()) reviewPanel.open();
    if (isWide() || isPanelOpen()) return;
    if (!isUnasked && !isAsked()) return void showInNarrow("changes");
    showToast({
      title: t("session.panel.behind"),
      actions: [{ label: t("session.panel.show"), onClick: () => showInNarrow("changes") }],
    });
  }

  // A session that is opened for it shows its conversation first.
  onCleanup(listen("tolvo-show-panel", () => queueMicrotask(openPanel)));

  return {
    isWide,
    isPanelOpen,
    /** The conversation is out of sight. */
    isPanelAlone,
    isStill: () => snaps() || sizing.active(),
    sizing,
    /** Of the conversation, as far as both keep what they need. */
    width() {
      const chosen = layout.session.width();
      return chosen === undefined ? beside[panelTabs.activeContent()] : `${chosen}px`;
    },
    resize(width: number) {
      sizing.touch();
      layout.session.resize(width);
    },
    narrowPane,
    showInNarrow,
    /** Of conversation and panel one is out of sight. */
    hasOther: () => !isWide() && (shown.id() !== undefined || reviewPanel.opened()),
    showConversation,
    isReviewOpen: () => (isWide() ? reviewPanel.opened() : isPanelOpen()),
    toggleReview() {
      if (isWide()) reviewPanel.toggle();
      else showInNarrow(isPanelOpen() ? "session" : "changes");
    },
    openPanel,
    /** Opens something that the user didn't ask for: it doesn't take the place of the conversation. */
    openUnasked(open: () => void) {
      isUnasked = true;
      try {
        open();
      } finally {
        isUnasked = false;
      }
    },
  };
}

export type Panes = ReturnType<typeof createPanes>;

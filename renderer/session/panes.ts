import { createComputed, createEffect, createSignal, on, onCleanup } from "solid-js";
import { useLayout } from "../state/layout/context";
import { createSizing } from "../state/tabs/sizing";
import type { ShownSession } from "./shown-session";

const wide = matchMedia("(min-width: 768px)");

/** The session's column and the side panel beside it; narrow windows show one of them at a time. */
export function createPanes(shown: ShownSession) {
  const layout = useLayout();
  const sizing = createSizing();
  const [isWide, setWide] = createSignal(wide.matches);
  const onWidth = () => setWide(wide.matches);
  wide.addEventListener("change", onWidth);
  onCleanup(() => wide.removeEventListener("change", onWidth));

  const [narrowPane, showInNarrow] = createSignal<"session" | "changes">("session");
  createEffect(on(shown.sessionKey, () => showInNarrow("session"), { defer: true }));
  const isReviewing = () => !isWide() && narrowPane() === "changes";
  const { reviewPanel } = shown.view();
  const isPanelOpen = () => isWide() && (shown.isChild() || reviewPanel.opened());

  // The panel opens at once: only dragging and other changes of width are animated.
  const [snaps, setSnaps] = createSignal(false);
  let frame = 0;
  createComputed(
    on(
      isPanelOpen,
      () => {
        cancelAnimationFrame(frame);
        setSnaps(true);
        frame = requestAnimationFrame(() => setSnaps(false));
      },
      { defer: true },
    ),
  );
  onCleanup(() => cancelAnimationFrame(frame));

  return {
    isWide,
    isPanelOpen,
    isStill: () => snaps() || sizing.active(),
    sizing,
    width: () => layout.session.width(),
    resize(width: number) {
      sizing.touch();
      layout.session.resize(width);
    },
    narrowPane,
    showInNarrow,
    /** What there is to do, and what the agent did, stands in place of the conversation. */
    isReviewing,
    isReviewOpen: () => isReviewing() || (isWide() && reviewPanel.opened()),
    toggleReview() {
      if (isWide()) reviewPanel.toggle();
      else showInNarrow(isReviewing() ? "session" : "changes");
    },
    openPanel() {
      if (!reviewPanel.opened()) reviewPanel.open();
    },
  };
}

export type Panes = ReturnType<typeof createPanes>;

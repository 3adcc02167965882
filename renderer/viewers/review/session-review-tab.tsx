/*
 * Connects the review to a session: open files and the scroll place come from the session view,
 * file contents from the SDK client. A change in the number of diffs, the diff style or the
 * layout's readiness queues a restore of the saved place, as does each rendered diff. The first
 * gesture, or a scroll that no restore explains, ends this until the component is mounted anew.
 */
import { createEffect, type JSX, on, onCleanup } from "solid-js";
import { useLayout } from "../../state/layout/context";
import type { SessionView } from "../../state/layout/session-view";
import { useSDK } from "../../sync/bundles/contexts";
import { SessionReview, type SessionReviewProps } from "./session-review";

interface SessionReviewTabProps
  extends Omit<
    SessionReviewProps,
    "diffs" | "open" | "onOpenChange" | "readFile" | "scrollRef" | "onScroll" | "onDiffRendered"
  > {
  diffs: () => readonly unknown[];
  view: () => SessionView;
  /** Nothing once the tab is gone. */
  onScrollRef?: ((element: HTMLDivElement | undefined) => void) | undefined;
  commentMentions?: SessionReviewProps["lineCommentMention"];
}

const SCROLL_TAB = "review";
/**
 * These come before or without a scroll event, so a pending restore can be cancelled before it
 * pulls the view away from the user.
 */
const GESTURES = ["wheel", "pointerdown", "touchstart", "keydown"] as const;

/** The review in the session's side panel: it opens as it was left. */
export function SessionReviewTab(props: SessionReviewTabProps): JSX.Element {
  const layout = useLayout();
  const { client } = useSDK();
  let element: HTMLDivElement | undefined;
  let hasInteracted = false;
  let frame = 0;
  /** Where the last restore ended: its own scroll event says nothing new. */
  let restored: { x: number; y: number } | undefined;

  /** Diffs come in one by one, so the place is sought again after each, until the user scrolls. */
  function restore() {
    const saved = props.view().scroll(SCROLL_TAB);
    // Without height there is nothing to scroll yet, and a later trigger tries again. A saved y of
    // 0 is where the list starts anyway.
    if (!element?.clientHeight || hasInteracted || !layout.ready() || !saved?.y) return;
    element.scrollTo({ left: saved.x, top: saved.y });
    // Read back, not copied from the saved place, because the browser clamps: 900 saved in a list
    // that scrolls only to 500 so far ends at 500, and the scroll event will report 500.
    restored = { x: element.scrollLeft, y: element.scrollTop };
  }
  function queueRestore() {
    cancelAnimationFrame(frame);
    // Several triggers before the next frame end in one restore.
    frame = requestAnimationFrame(restore);
  }

  function onScroll() {
    if (!element?.clientHeight) return;
    const place = { x: element.scrollLeft, y: element.scrollTop };
    const isRestored = restored?.x === place.x && restored.y === place.y;
    // Good for one event only: a later scroll to the same place is the user's own.
    restored = undefined;
    if (isRestored) return;
    hasInteracted = true;
    if (layout.ready()) props.view().setScroll(SCROLL_TAB, place);
  }

  function onGesture() {
    hasInteracted = true;
    cancelAnimationFrame(frame);
  }
  createEffect(on(() => [props.diffs().length, props.diffStyle, layout.ready()], queueRestore));
  onCleanup(() => {
    cancelAnimationFrame(frame);
    props.onScrollRef?.(undefined);
  });

  async function readFile(path: string) {
    try {
      // A failed read resolves to undefined, so callers needn't catch anything.
      return (await client.file.read({ path })).data;
    } catch (error) {
      console.debug("[session-review] failed to read file", path, error);
      return undefined;
    }
  }

  return (
    <SessionReview
      {...props}
      class="tolvo-review"
      classes={
        props.classes ?? {
          root: "tolvo-review-scroll-pad",
          header: "tolvo-review-header-pad",
          container: "tolvo-review-container-pad",
        }
      }
      diffs={props.diffs()}
      open={props.view().review.open()}
      onOpenChange={(paths) => props.view().review.setOpen(paths)}
      lineCommentMention={props.commentMentions ?? props.lineCommentMention}
      readFile={readFile}
      onDiffRendered={queueRestore}
      onScroll={onScroll}
      scrollRef={(scrolling) => {
        element = scrolling;
        for (const gesture of GESTURES) {
          // The handler never prevents the default, so scrolling needn't wait for it.
          scrolling.addEventListener(gesture, onGesture, { passive: true });
        }
        props.onScrollRef?.(scrolling);
        queueRestore();
      }}
    />
  );
}

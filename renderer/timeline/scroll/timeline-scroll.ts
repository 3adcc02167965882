import { onCleanup } from "solid-js";
import { createAutoScroll } from "./auto-scroll";

/** How far below the upper edge the reader is taken to look. */
const READING_LINE_PX = 100;

/** What the list of rows does for whoever moves the conversation. */
interface RowMover {
  /** Puts a question below the title; false when it isn't in the list. */
  show(messageID: string): boolean;
  /** Whether it still stands there, or as near as the end of the conversation lets it come. */
  isShown(messageID: string): boolean;
  /** Goes nowhere that it was on its way to. */
  stay(): void;
  /** Whose turn stands so many pixels below the upper edge. */
  questionAt(distance: number): string | undefined;
}

/** Moves a session's conversation; made by its page. */
export function createTimelineScroll() {
  const { followIfWhole, resume, watch, ...pane } = createAutoScroll(() => mover?.stay());
  let mover: RowMover | undefined;
  let awaited: string | undefined;

  return {
    ...pane,
    resume() {
      awaited = undefined;
      resume();
    },
    reveal(messageID: string) {
      pane.pause();
      awaited = mover?.show(messageID) ? undefined : messageID;
    },
    isRevealed: (messageID: string) => mover?.isShown(messageID) ?? false,
    readingID: () => mover?.questionAt(READING_LINE_PX),
    /** The timeline hands over its pane and who moves the rows in it, until their list goes. */
    attach(pane: HTMLElement, next: RowMover) {
      mover = next;
      onCleanup(() => {
        mover = undefined;
        awaited = undefined;
      });
      watch(pane);
    },
    /** Rows have come or gone. */
    rowsChanged() {
      followIfWhole();
      if (awaited === undefined) return;
      pane.pause();
      if (mover?.show(awaited)) awaited = undefined;
    },
  };
}

export type TimelineScroll = ReturnType<typeof createTimelineScroll>;

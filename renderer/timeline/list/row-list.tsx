import { createVirtualizer } from "@tanstack/solid-virtual";
import { createEffect, createMemo, For, on, onCleanup } from "solid-js";
import { rowKey, type TimelineRow } from "../rows/row";
import type { TimelineScroll } from "../scroll/timeline-scroll";
import { TimelineRowView } from "../views/row-view";
import { useConversation } from "./conversation";
import { readRowSizes, writeRowSizes } from "./row-sizes";

/** The title bar and the space below it, which scroll with the rows. */
export const TITLE_PX = 64;

/** Rows beyond the view that are drawn, so that what is read never moves while they are measured. */
const OVERSCAN = 6;

const estimates: Readonly<Partial<Record<TimelineRow["_tag"], number>>> = {
  AssistantPart: 250,
  UserMessage: 100,
};

interface RowListProps {
  /** Under which the sizes of the rows are remembered. */
  sessionKey: string;
  pane: HTMLElement;
  scroll: TimelineScroll;
  onNearStart: (() => void) | undefined;
}

/** The rows in view, each where it stands in the whole conversation. */
export function RowList(props: RowListProps) {
  const { rows } = useConversation();
  const keys = createMemo(() => rows().map(rowKey));

  const list = createVirtualizer<HTMLElement, HTMLElement>({
    get count() {
      return keys().length;
    },
    get getItemKey() {
      const known = keys();
      return (index: number) => known[index] ?? index;
    },
    getScrollElement: () => props.pane,
    estimateSize: (index) => estimates[rows()[index]?._tag ?? "Thinking"] ?? 40,
    initialMeasurementsCache: readRowSizes(props.sessionKey),
    // A conversation opens at its end.
    initialOffset: (instance) => instance.getTotalSize(),
    anchorTo: "end",
    scrollEndThreshold: 4,
    overscan: OVERSCAN,
    scrollMargin: TITLE_PX,
    scrollPaddingStart: TITLE_PX,
  });
  const { sessionKey, scroll } = props;
  onCleanup(() => writeRowSizes(sessionKey, list.takeSnapshot()));

  const first = createMemo(() => list.getVirtualItems()[0]);
  const drawn = createMemo(() =>
    list.getVirtualItems().flatMap(({ index }) => rows()[index] ?? []),
  );

  scroll.attach(props.pane, {
    show(messageID) {
      const index = rows().findIndex((row) => row.userMessageID === messageID);
      if (index >= 0) list.scrollToIndex(index, { align: "start" });
      return index >= 0;
    },
    questionAt(distance) {
      const item = list.getVirtualItemForOffset(props.pane.scrollTop + distance);
      return item && rows()[item.index]?.userMessageID;
    },
  });
  createEffect(on(keys, scroll.rowsChanged));
  createEffect(on(() => list.getTotalSize(), scroll.resized));

  // Once for each list, and again when the reader goes on scrolling there: a failed load isn't repeated
  // by itself.
  const isNearStart = createMemo(() => first()?.index === 0);
  const tellNearStart = () => isNearStart() && props.onNearStart?.();
  createEffect(on([isNearStart, () => keys()[0]], tellNearStart));
  props.pane.addEventListener("scroll", tellNearStart, { passive: true });
  onCleanup(() => props.pane.removeEventListener("scroll", tellNearStart));

  return (
    <div
      data-slot="timeline-rows"
      class="session-column"
      style={{ height: `${list.getTotalSize()}px` }}
    >
      <div style={{ "padding-top": `${(first()?.start ?? TITLE_PX) - TITLE_PX}px` }}>
        <For each={drawn()}>
          {(row, position) => (
            <div
              ref={list.measureElement}
              data-index={(first()?.index ?? 0) + position()}
              data-timeline-row={row._tag}
              data-message-id={row.userMessageID}
              data-place={row.place}
            >
              <TimelineRowView row={row} />
            </div>
          )}
        </For>
      </div>
    </div>
  );
}

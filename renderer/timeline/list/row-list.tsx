import { createVirtualizer, elementScroll } from "@tanstack/solid-virtual";
import { createEffect, createMemo, For, on, onCleanup } from "solid-js";
import { rowKey, type TimelineRow } from "../rows/row";
import { scrollByKeys } from "../scroll/scroll-keys";
import type { TimelineScroll } from "../scroll/timeline-scroll";
import { TimelineRowView } from "../views/row-view";
import { useConversation } from "./conversation";
import { readRowSizes, writeRowSizes } from "./row-sizes";

/** The title bar, but for the space below it that the first turn brings along like all others. */
const TITLE_PX = 40;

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
  const conversation = useConversation();
  const { rows } = conversation;
  const byKey = createMemo(
    () => new Map<unknown, TimelineRow>(rows().map((row) => [rowKey(row), row])),
  );
  const keys = createMemo(() => [...byKey().keys()]);

  const { sessionKey, scroll } = props;
  let room: HTMLDivElement | undefined;
  let block: HTMLDivElement | undefined;
  /** Rows that came need their room before one can scroll to them or past them. */
  function makeRoom(height: number) {
    if (room) room.style.height = `${height}px`;
  }

  // Before the list listens itself: it draws rows, and who measures the pane after that waits for their
  // layout.
  const indexOf = (messageID: string) => rows().findIndex((row) => row.userMessageID === messageID);
  scroll.attach(props.pane, {
    show(messageID) {
      conversation.showTo(messageID);
      const index = indexOf(messageID);
      if (index >= 0) list.scrollToIndex(index, { align: "start" });
      return index >= 0;
    },
    isShown(messageID) {
      const index = indexOf(messageID);
      const [place = Number.NaN] = (index >= 0 && list.getOffsetForIndex(index, "start")) || [];
      return Math.abs(place - props.pane.scrollTop) < 2;
    },
    stay,
    questionAt(distance) {
      const item = list.getVirtualItemForOffset(props.pane.scrollTop + distance);
      return item && rows()[item.index]?.userMessageID;
    },
  });
  const list = createVirtualizer<HTMLElement, HTMLElement>({
    get count() {
      return keys().length;
    },
    get getItemKey() {
      const known = keys();
      return (index: number) => known[index] as string;
    },
    getScrollElement: () => props.pane,
    scrollToFn(offset, options, instance) {
      makeRoom(instance.getTotalSize());
      // The list knows the pane as it last scrolled, so its way to the end can be too short.
      if (scroll.userScrolled()) elementScroll(offset, options, instance);
      else scroll.resized();
    },
    estimateSize: (index) => estimates[rows()[index]?._tag ?? "Thinking"] ?? 40,
    initialMeasurementsCache: readRowSizes(props.sessionKey),
    // A conversation opens at its end.
    initialOffset: (instance) => instance.getTotalSize(),
    anchorTo: "end",
    // The end is followed by the pane's own rules alone: nobody is near enough for the list's.
    scrollEndThreshold: -1,
    overscan: OVERSCAN,
    scrollMargin: TITLE_PX,
    scrollPaddingStart: TITLE_PX,
  });
  // What is read stays where it is when something above it gets its height, also on the way up: a slow machine
  // draws long texts in pieces. A row that was never measured may have been scrolled into.
  list.shouldAdjustScrollPositionOnItemSizeChange = ({ key, start, end }, _, instance) =>
    (instance.itemSizeCache.has(key) ? end : start + 1) <= (instance.scrollOffset ?? 0);
  onCleanup(() => writeRowSizes(sessionKey, list.takeSnapshot()));
  scrollByKeys(props.pane, {
    toStart() {
      scroll.pause();
      conversation.showAll();
      list.scrollToIndex(0, { align: "start" });
    },
    toEnd: scroll.resume,
  });

  const first = createMemo(() => list.getVirtualItems()[0]);
  // By key: the places of the rows change a moment before the list knows it.
  const drawn = createMemo(() =>
    list.getVirtualItems().flatMap(({ key }) => byKey().get(key) ?? []),
  );

  // While older messages join, the list would learn the heights of some rows a frame too late, and what is
  // read would jump.
  const measured = new WeakSet<Element>();
  let joining = 0;
  function joinOlder() {
    cancelAnimationFrame(joining);
    joining = requestAnimationFrame(() => {
      joining = 0;
    });
  }
  createEffect(on(() => keys()[0], joinOlder, { defer: true }));
  onCleanup(() => cancelAnimationFrame(joining));
  createEffect(
    on(drawn, () => {
      if (joining === 0) return;
      const fresh = [...(block?.children ?? [])].filter((row) => !measured.has(row));
      const heights = fresh.map((row) => row.clientHeight);
      for (const [place, row] of fresh.entries()) {
        measured.add(row);
        list.resizeItem(Number(row.getAttribute("data-index")), heights[place] ?? 0);
      }
    }),
  );

  /**
   * The list may still want to go where it took the end to be, before the last answer became short for
   * instance, as soon as there is room.
   */
  function stay() {
    const { scrollTop } = props.pane;
    list.scrollOffset = scrollTop;
    list.scrollToOffset(scrollTop);
    // A frame later this would hold up the wheel.
    list.cancelScroll();
  }

  createEffect(on(keys, scroll.rowsChanged));
  createEffect(
    on(
      () => list.getTotalSize(),
      (height) => {
        makeRoom(height);
        scroll.resized();
      },
    ),
  );

  // Again when the reader goes on scrolling there: a load that failed isn't repeated by itself.
  const isNearStart = createMemo(() => keys().length === 0 || first()?.index === 0);
  function goFurtherBack() {
    if (isNearStart() && conversation.showOlder() === 0) props.onNearStart?.();
  }
  createEffect(on([isNearStart, () => keys()[0]], goFurtherBack));
  props.pane.addEventListener("scroll", goFurtherBack, { passive: true });
  onCleanup(() => props.pane.removeEventListener("scroll", goFurtherBack));

  return (
    <div
      ref={room}
      data-slot="timeline-rows"
      class="session-column"
      style={{ height: `${list.getTotalSize()}px` }}
    >
      <div ref={block} style={{ "padding-top": `${(first()?.start ?? TITLE_PX) - TITLE_PX}px` }}>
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

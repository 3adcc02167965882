/*
 * Three effects set the scroll position: one follows the active row, one the caller's `current`,
 * and one returns to the top when the filter changes. They find rows in the DOM by key, and the
 * caller gets that same lookup back.
 */
import { type Accessor, createEffect, on, onCleanup } from "solid-js";
import type { FilteredListProps, useFilteredList } from "./filtered-list";

/** Brings into sight what the keys, a search or the caller's choice act on. Answers how to find a row. */
export function createListScrolling<Item>(
  props: FilteredListProps<Item>,
  list: ReturnType<typeof useFilteredList<Item>>,
  scroller: Accessor<HTMLElement | undefined>,
  /** Nothing moves under the pointer. */
  isPointed: Accessor<boolean>,
) {
  const findByKey = (key: string) =>
    scroller()?.querySelector<HTMLElement>(
      `[data-slot="list-item"][data-key="${CSS.escape(key)}"]`,
    );

  function centre(key: string) {
    const area = scroller();
    const row = findByKey(key);
    if (!area || !row) return;
    const [frame, box] = [area.getBoundingClientRect(), row.getBoundingClientRect()];
    // Adds the row's distance from the middle: with the area's top at 100 and its height 400, a
    // row at 700 that is 40 high gives 700 - 100 - 180 = 420.
    area.scrollTop += box.top - frame.top - (area.clientHeight - box.height) / 2;
  }

  createEffect(
    on([list.flat, list.active, scroller], ([items, key, area]) => {
      const [first] = items;
      // `on` tracks only its listed sources, so a change of `isPointed` alone scrolls nothing.
      if (first === undefined || !area || isPointed()) return;
      if (key === props.key(first)) area.scrollTop = 0;
      else if (key) centre(key);
    }),
  );
  createEffect(() => {
    const { current } = props;
    if (!scroller() || current === undefined) return;
    // A frame's wait lets rows of the same update be laid out first; a newer choice cancels the
    // older.
    const frame = requestAnimationFrame(() => centre(props.key(current)));
    onCleanup(() => cancelAnimationFrame(frame));
  });
  createEffect(
    on(
      list.filter,
      () => {
        const area = scroller();
        if (area) area.scrollTop = 0;
      },
      { defer: true },
    ),
  );

  return findByKey;
}

import { type Accessor, createEffect, createMemo, createSignal, onCleanup } from "solid-js";
import { type RowWindow, rowWindow } from "./row-window";

/** Tables up to this length are drawn whole. */
const DRAWN_WHOLE = 200;
/** Until the first row was measured. */
const USUAL_ROW_HEIGHT = 32;

const isSameWindow = (a: RowWindow, b: RowWindow) =>
  a.first === b.first && a.end === b.end && a.before === b.before && a.after === b.after;

/** Follows the scrolling of a table, and says which of its rows to draw. */
export function useRowWindow(options: {
  scroller: Accessor<HTMLElement | undefined>;
  count: Accessor<number>;
  /** Rows that are open, by their index, with the key of their details. */
  openRows: Accessor<ReadonlyMap<number, string>>;
}) {
  const [view, setView] = createSignal({ top: 0, height: 800 });
  const [rowHeight, setRowHeight] = createSignal(USUAL_ROW_HEIGHT);
  const [detailHeights, setDetailHeights] = createSignal<ReadonlyMap<string, number>>(new Map());
  const isLong = createMemo(() => options.count() > DRAWN_WHOLE);

  const window = createMemo(
    (): RowWindow => {
      const count = options.count();
      if (!isLong()) return { first: 0, end: count, before: 0, after: 0 };
      const details = new Map(
        [...options.openRows()].map(([index, key]) => [index, detailHeights().get(key) ?? 0]),
      );
      return rowWindow({ count, rowHeight: rowHeight(), details }, view().top, view().height);
    },
    undefined,
    { equals: isSameWindow },
  );

  createEffect(() => {
    const scroller = options.scroller();
    if (!scroller || !isLong()) return;
    const read = () => setView({ top: scroller.scrollTop, height: scroller.clientHeight });
    const observer = new ResizeObserver(() => {
      const row = scroller.querySelector("tr[data-index]");
      if (row) setRowHeight(row.getBoundingClientRect().height);
      read();
    });
    observer.observe(scroller);
    scroller.addEventListener("scroll", read, { passive: true });
    onCleanup(() => {
      observer.disconnect();
      scroller.removeEventListener("scroll", read);
    });
  });

  /** Details are as high as they are; the text below the reader's eye stays where it is. */
  function watchDetail(element: HTMLElement, key: string) {
    if (!isLong()) return;
    const observer = new ResizeObserver(() => {
      const height = element.getBoundingClientRect().height;
      const grown = height - (detailHeights().get(key) ?? 0);
      const scroller = options.scroller();
      if (grown === 0 || !scroller) return;
      const isAbove = element.getBoundingClientRect().bottom < scroller.getBoundingClientRect().top;
      setDetailHeights(new Map(detailHeights()).set(key, height));
      if (isAbove) scroller.scrollTop += grown;
    });
    observer.observe(element);
    onCleanup(() => observer.disconnect());
  }

  return { window, isLong, watchDetail };
}

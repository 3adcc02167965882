import { type Accessor, createSignal, onCleanup, onMount } from "solid-js";

/** Rows drawn beyond each end of the visible part, so that scrolling finds them there. */
const SPARE = 20;

/** Which rows of an element are near to the visible part of the pane that it scrolls in. */
export function createVisibleRange(
  element: Accessor<HTMLElement | undefined>,
  total: Accessor<number>,
) {
  const [range, setRange] = createSignal({ from: 0, to: SPARE * 3 });

  function measure(scroller: HTMLElement) {
    const [frame, box] = [scroller, element()].map((part) => part?.getBoundingClientRect());
    if (!frame || !box || box.height === 0) return;
    // In steps, so that not every pixel draws anew.
    const rowAt = (pixels: number, spare: number) =>
      Math.round(((pixels / box.height) * total() + spare) / SPARE) * SPARE;
    const from = rowAt(frame.top - box.top, -SPARE);
    const to = rowAt(frame.bottom - box.top, SPARE);
    if (from !== range().from || to !== range().to) setRange({ from, to });
  }

  onMount(() => {
    const scroller = scrollerOf(element());
    const update = () => measure(scroller);
    const observer = new ResizeObserver(update);
    for (const part of [scroller, element()]) if (part) observer.observe(part);
    scroller.addEventListener("scroll", update, { passive: true });
    onCleanup(() => {
      observer.disconnect();
      scroller.removeEventListener("scroll", update);
    });
  });
  return range;
}

function scrollerOf(element: HTMLElement | undefined): HTMLElement {
  let pane = element?.parentElement;
  while (pane && !/auto|scroll/.test(getComputedStyle(pane).overflowY)) pane = pane.parentElement;
  return pane ?? document.documentElement;
}

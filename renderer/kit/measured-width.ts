import { createSignal, onCleanup } from "solid-js";

/** The width of an element as it is drawn, in whole pixels. */
export function createMeasuredWidth() {
  const [width, setWidth] = createSignal(0);
  const sizes = new ResizeObserver(([entry]) => {
    setWidth(Math.round(entry?.borderBoxSize[0]?.inlineSize ?? 0));
  });
  onCleanup(() => sizes.disconnect());
  return { width, ref: (element: Element) => sizes.observe(element) };
}

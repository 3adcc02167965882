import { onCleanup } from "solid-js";

/** Gives an element the focus once it is drawn, unless the user is somewhere else. */
export function takeFreeFocus(element: () => HTMLElement | undefined) {
  const frame = requestAnimationFrame(() => {
    if (document.activeElement === document.body) element()?.focus({ preventScroll: true });
  });
  onCleanup(() => cancelAnimationFrame(frame));
}

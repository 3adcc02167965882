import { onCleanup } from "solid-js";

/** Who writes, or is in something that lies over the page, goes on there. */
const IN_USE = `input, textarea, select, [contenteditable],
  [role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"]`;

/** Gives an element the focus once it is drawn, unless the user is busy somewhere else. */
export function takeFreeFocus(element: () => HTMLElement | undefined) {
  const frame = requestAnimationFrame(() => {
    if (!document.activeElement?.closest(IN_USE)) element()?.focus({ preventScroll: true });
  });
  onCleanup(() => cancelAnimationFrame(frame));
}

import { onCleanup } from "solid-js";
import { type ScrollCommand, scrollKey } from "../../kit/scroll-view/scroll-key";

const LINE_PX = 40;
const PAGE = 0.8;

const FIELDS = "input, textarea, select, [contenteditable]";

/**
 * Scrolls by keyboard in one step each. The browser's smooth way would end where the first row above
 * turns out higher or lower than expected.
 */
export function scrollByKeys(pane: HTMLElement, ends: { toStart: () => void; toEnd: () => void }) {
  const by = (top: number) => () => pane.scrollBy({ top, behavior: "instant" });
  const page = () => PAGE * pane.clientHeight;
  const moves: Record<ScrollCommand, () => void> = {
    up: by(-LINE_PX),
    down: by(LINE_PX),
    "page-up": () => by(-page())(),
    "page-down": () => by(page())(),
    home: ends.toStart,
    end: ends.toEnd,
  };

  function onKeyDown(event: KeyboardEvent) {
    const command = event.defaultPrevented ? undefined : scrollKey(event);
    const isInField = event.target instanceof Element && event.target.closest(FIELDS) !== null;
    if (!command || isInField) return;
    event.preventDefault();
    moves[command]();
  }
  pane.addEventListener("keydown", onKeyDown);
  onCleanup(() => pane.removeEventListener("keydown", onKeyDown));
}

/*
 * Keeps one flag that is on while a pane is resized. `start` leaves it on until the pointer is let
 * go or the window loses focus, while `touch` also ends it after 120 ms without another touch.
 */
import { createSignal, onCleanup, onMount } from "solid-js";

const SETTLE_MS = 120;
const ends = ["pointerup", "pointercancel", "blur"] as const;

/** Whether a pane's edge is being dragged: the panes then follow the pointer without animation. */
export function createSizing() {
  const [active, setActive] = createSignal(false);
  let timer: ReturnType<typeof setTimeout> | undefined;

  function start() {
    // A timer left by an earlier `touch` would otherwise end this drag.
    clearTimeout(timer);
    setActive(true);
  }
  function stop() {
    clearTimeout(timer);
    setActive(false);
  }

  onMount(() => {
    for (const event of ends) window.addEventListener(event, stop);
  });
  onCleanup(() => {
    clearTimeout(timer);
    for (const event of ends) window.removeEventListener(event, stop);
  });

  return {
    active,
    start,
    touch() {
      start();
      timer = setTimeout(stop, SETTLE_MS);
    },
  };
}

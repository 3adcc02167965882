import { createEffect, onCleanup, onMount } from "solid-js";
import { useDialog } from "../../../kit/dialog/stack";
import { prefersReducedMotion } from "../../../kit/reduced-motion";

const LONGEST_STEP = 100;

/**
 * Paints at most `rate` times a second for as long as the page is seen and no dialog lies over it. Who
 * prefers no motion gets the first picture only, and again whenever `repaint` is called.
 */
export function createFrameLoop(rate: number, paint: (seconds: number) => void) {
  const interval = 1000 / rate - 1;
  let [frame, time, last] = [0, 0, Number.NEGATIVE_INFINITY];
  const isStill = prefersReducedMotion();
  const dialog = useDialog();

  function onFrame(now: number) {
    frame = requestAnimationFrame(onFrame);
    if (now - last < interval) return;
    // After a rest it goes on where it was.
    time += Math.min(now - last, LONGEST_STEP);
    last = now;
    paint(time / 1000);
  }
  function follow() {
    cancelAnimationFrame(frame);
    if (!document.hidden && !dialog.active) frame = requestAnimationFrame(onFrame);
  }

  onMount(() => {
    if (isStill) {
      paint(0);
      return;
    }
    createEffect(follow);
    document.addEventListener("visibilitychange", follow);
  });
  onCleanup(() => {
    cancelAnimationFrame(frame);
    document.removeEventListener("visibilitychange", follow);
  });
  return {
    isStill,
    repaint: () => {
      if (isStill) paint(0);
    },
  };
}

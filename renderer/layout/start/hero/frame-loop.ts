import { onCleanup, onMount } from "solid-js";
import { prefersReducedMotion } from "../../../kit/reduced-motion";

/**
 * Paints at most `rate` times a second for as long as the page is seen. Who prefers no motion gets the
 * first picture only, and again whenever `repaint` is called.
 */
export function createFrameLoop(rate: number, paint: (seconds: number) => void) {
  const interval = 1000 / rate - 1;
  let [frame, start, last] = [0, 0, Number.NEGATIVE_INFINITY];
  const isStill = prefersReducedMotion();

  function onFrame(now: number) {
    frame = requestAnimationFrame(onFrame);
    if (now - last < interval) return;
    last = now;
    paint((now - start) / 1000);
  }
  function follow() {
    cancelAnimationFrame(frame);
    if (!document.hidden) frame = requestAnimationFrame(onFrame);
  }

  onMount(() => {
    if (isStill) {
      paint(0);
      return;
    }
    start = performance.now();
    follow();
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

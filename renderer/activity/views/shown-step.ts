/*
 * Delays changes of a step so that each one shown stays up for a minimum time, then fades before
 * the next replaces it. One timer serves both the wait and the fade, and the newest step is read
 * only at the swap.
 */
import { createEffect, createSignal, on, onCleanup, untrack } from "solid-js";
import { prefersReducedMotion } from "../../kit/reduced-motion";

const STEP_MIN_VISIBLE_MS = 650;
const STEP_SWAP_FADE_MS = 140;

/** Follows what the agent looks at, slowly enough to be seen; of quick changes the last one counts. */
export function createShownStep<Step>(current: () => Step, keyOf: (step: Step) => string) {
  const [shown, setShown] = createSignal(untrack(current));
  const [isFading, setFading] = createSignal(false);
  let since = Date.now();
  let timer: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(timer));

  function swap() {
    setShown(() => current());
    setFading(false);
    since = Date.now();
    timer = undefined;
  }
  function fade() {
    setFading(true);
    timer = setTimeout(swap, prefersReducedMotion() ? 0 : STEP_SWAP_FADE_MS);
  }
  createEffect(
    on(
      () => keyOf(current()),
      (key) => {
        // A running timer needs no restart, since swap reads the latest step itself.
        if (timer !== undefined || key === keyOf(shown())) return;
        // A step shown for 200 ms waits 450 more; one shown for 650 or longer fades at once.
        timer = setTimeout(fade, Math.max(0, STEP_MIN_VISIBLE_MS - (Date.now() - since)));
      },
      { defer: true },
    ),
  );
  return { shown, isFading };
}

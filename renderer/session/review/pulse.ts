import { createSignal, onCleanup } from "solid-js";

const PULSE_MS = 1100;

/** Draws the eye for a moment to what has just changed. */
export function createPulse() {
  const [isOn, setOn] = createSignal(false);
  let timer: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(timer));
  return {
    isOn,
    start() {
      clearTimeout(timer);
      setOn(true);
      timer = setTimeout(() => setOn(false), PULSE_MS);
    },
  };
}

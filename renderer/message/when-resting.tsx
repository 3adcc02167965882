import { createSignal, onCleanup, type ParentProps, Show } from "solid-js";

const RESTING_MS = 250;

/**
 * Draws what is only seen under the pointer a moment after the rest: a message that scrolls by is gone
 * before, and costs nothing.
 */
export function WhenResting(props: ParentProps) {
  const [isResting, setResting] = createSignal(false);
  const timer = setTimeout(() => setResting(true), RESTING_MS);
  onCleanup(() => clearTimeout(timer));
  return <Show when={isResting()}>{props.children}</Show>;
}

import { type Accessor, createComputed, createSignal, onCleanup, untrack } from "solid-js";

const TEXT_RENDER_PACE_MS = 24;
/** A step ends behind one of these when one is near. */
const TEXT_RENDER_SNAP = /[\s.,!?;:)\]]/;
const SNAP_REACH = 8;

/** How far a text is shown after the next step: the more is hidden, the longer the step. */
function nextEnd(text: string, shown: number): number {
  const hidden = text.length - shown;
  const step =
    hidden <= 12 ? 2 : hidden <= 48 ? 4 : hidden <= 96 ? 8 : Math.min(24, Math.ceil(hidden / 8));
  const end = Math.min(text.length, shown + step);
  const snap = text.slice(end, end + SNAP_REACH).search(TEXT_RENDER_SNAP);
  return snap < 0 ? end : end + snap + 1;
}

/** Shows a text at an even pace, however unevenly it arrives; whole once it is no longer `live`. */
export function createPacedValue(source: Accessor<string>, live: Accessor<boolean>) {
  const [shown, setShown] = createSignal(untrack(source));
  let timer: ReturnType<typeof setTimeout> | undefined;

  function follow(reveal: boolean) {
    const text = source();
    const before = shown();
    if (!live() || !text.startsWith(before)) setShown(text);
    else if (reveal) setShown(text.slice(0, nextEnd(text, before.length)));
    if (shown().length < text.length) timer = setTimeout(onStep, TEXT_RENDER_PACE_MS);
  }

  function onStep() {
    timer = undefined;
    untrack(() => follow(true));
  }

  createComputed(() => {
    const isWaiting = live() && timer !== undefined;
    source();
    if (isWaiting) return;
    clearTimeout(timer);
    timer = undefined;
    untrack(() => follow(false));
  });
  onCleanup(() => clearTimeout(timer));

  return shown;
}

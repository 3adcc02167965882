import { type Accessor, createEffect, onCleanup } from "solid-js";
import { type Line, lineAt } from "./line-at";
import type { SelectedLineRange } from "./selected-lines";

function rangeOf(from: Line, to: Line): SelectedLineRange {
  const [start, end] = [from.lineNumber, to.lineNumber];
  if (!from.side) return { start: Math.min(start, end), end: Math.max(start, end) };
  const isAcross = to.side !== undefined && to.side !== from.side;
  return { start, end, side: from.side, ...(isAcross && { endSide: to.side }) };
}

/** Selects lines by pressing them, one alone or several in a drag. */
export function useLinePress(options: {
  mount: Accessor<HTMLElement | undefined>;
  isEnabled: Accessor<boolean | undefined>;
  isDiff: boolean;
  onSelect: (range: SelectedLineRange) => void;
  onEnd: () => void;
}) {
  createEffect(() => {
    const mount = options.mount();
    if (!mount || !options.isEnabled()) return;
    let from: Line | undefined;
    /** The last line on the way: the button may be released beside the code. */
    let to: Line | undefined;

    const onPress = (event: PointerEvent) => {
      const hit = event.button === 0 ? lineAt(event, options.isDiff) : undefined;
      // Presses on line numbers are the renderer's own business.
      from = hit?.isNumber ? undefined : hit?.line;
      to = from;
    };
    const onMove = (event: PointerEvent) => {
      // Released outside of the window.
      if (!(event.buttons & 1)) from = undefined;
      const hit = from && lineAt(event, options.isDiff);
      if (!from || !hit) return;
      to = hit.line;
      options.onSelect(rangeOf(from, to));
    };
    const onRelease = () => {
      if (!from || !to) return;
      options.onSelect(rangeOf(from, to));
      options.onEnd();
      from = undefined;
    };
    mount.addEventListener("pointerdown", onPress);
    mount.addEventListener("pointermove", onMove);
    window.addEventListener("pointerup", onRelease, true);
    onCleanup(() => {
      mount.removeEventListener("pointerdown", onPress);
      mount.removeEventListener("pointermove", onMove);
      window.removeEventListener("pointerup", onRelease, true);
    });
  });
}

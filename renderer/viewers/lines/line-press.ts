import { type Accessor, createEffect, onCleanup } from "solid-js";
import type { SelectedLineRange, Side } from "./selected-lines";

interface Hit {
  readonly line: number;
  /** In diffs. */
  readonly side?: Side | undefined;
}

const isElement = (node: EventTarget): node is Element => node instanceof Element;

/** The line of code under the pointer. Line numbers are the renderer's own business. */
function lineAt(event: PointerEvent, isDiff: boolean): Hit | undefined {
  const path = event.composedPath().filter(isElement);
  const element = path.find((node) => node.hasAttribute("data-line"));
  if (!element) return undefined;
  const line = Number(element.getAttribute("data-line"));
  if (!isDiff) return { line };
  const isOld =
    element.getAttribute("data-line-type") === "change-deletion" ||
    path.some((node) => node.hasAttribute("data-deletions"));
  return { line, side: isOld ? "deletions" : "additions" };
}

function rangeOf(from: Hit, to: Hit): SelectedLineRange {
  if (!from.side) return { start: Math.min(from.line, to.line), end: Math.max(from.line, to.line) };
  const isAcross = to.side !== undefined && to.side !== from.side;
  return {
    start: from.line,
    end: to.line,
    side: from.side,
    ...(isAcross && { endSide: to.side }),
  };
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
    let from: Hit | undefined;

    const onPress = (event: PointerEvent) => {
      from = event.button === 0 ? lineAt(event, options.isDiff) : undefined;
    };
    const onMove = (event: PointerEvent) => {
      // Released outside of the window.
      if (!(event.buttons & 1)) from = undefined;
      const to = from && lineAt(event, options.isDiff);
      if (from && to) options.onSelect(rangeOf(from, to));
    };
    const onRelease = (event: PointerEvent) => {
      if (!from) return;
      options.onSelect(rangeOf(from, lineAt(event, options.isDiff) ?? from));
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

/*
 * Holds the key of the settled point to highlight in a signal, and scrolls the page to the element
 * that carries its code.
 */
import { createSignal } from "solid-js";
import { prefersReducedMotion } from "../../kit/reduced-motion";

export interface ResolvedKey {
  readonly periodId?: string | null;
  readonly entityType?: string;
  readonly entityId?: string;
  readonly code: string;
}

function scrollToPoint(code: string) {
  const value = CSS.escape(code);
  const selector = `[data-workflow-code="${value}"], [data-workflow-codes~="${value}"]`;
  const behavior = prefersReducedMotion() ? "auto" : "smooth";
  document.querySelector(selector)?.scrollIntoView({ behavior, block: "center" });
}

/** The point that was just settled, which the plan highlights. */
export function createWorkflowResolvedStore() {
  const [highlightedKey, setHighlightedKey] = createSignal<ResolvedKey | null>(null);
  return {
    highlightedKey,
    setHighlight(key: ResolvedKey | null) {
      setHighlightedKey(key);
      // Waiting for the next frame lets the page show the change before the element is looked up;
      // clearing the highlight scrolls nowhere.
      if (key) requestAnimationFrame(() => scrollToPoint(key.code));
    },
  };
}

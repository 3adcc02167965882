/*
 * Reduces a leaf, and then a group of leaves, to one state, from which a tone and a text are
 * looked up. The order of the checks is the rule: the first that fits wins.
 */
import type { Tone } from "../../kit/tone";
import type { NavigationGroup, NavigationLeaf } from "./navigation";

export type LeafState =
  | "rejected"
  | "skipped"
  | "critical"
  | "warning"
  | "info"
  | "locked"
  | "partial"
  | "na"
  | "done"
  | "pending";

export function leafState(leaf: NavigationLeaf): LeafState {
  if (leaf.state === "rejected") return "rejected";
  if (leaf.skipped) return "skipped";
  // Before disabled, so an open question shows even on a locked leaf.
  if (leaf.tone) return leaf.tone;
  if (leaf.disabled) return "locked";
  if (leaf.state === "partial") return "partial";
  if (leaf.status === "not_applicable") return "na";
  return leaf.hasData ? "done" : "pending";
}

export function groupState({ children, disabled }: NavigationGroup): LeafState {
  const states = children.map(leafState);
  if (states.includes("rejected")) return "rejected";
  // Hides the questions of its leaves, but not a rejection.
  if (disabled) return "locked";
  // Worst first.
  for (const state of ["critical", "warning", "info", "partial"] as const) {
    if (states.includes(state)) return state;
  }
  const only = (...some: LeafState[]) => states.every((state) => some.includes(state));
  // Also the result for a group without leaves, or with only na and locked ones.
  if (!states.includes("done") && !states.includes("skipped")) return "pending";
  if (only("skipped", "na", "locked")) return "skipped";
  // Done with na is done; done with locked or pending is partial.
  return only("done", "skipped", "na") ? "done" : "partial";
}

const tones: Readonly<Partial<Record<LeafState, Tone>>> = {
  done: "success",
  partial: "warning",
  critical: "critical",
  warning: "warning",
  info: "info",
  skipped: "skipped",
  rejected: "critical",
};

/**
 * Undefined for locked, na and pending.
 */
export const stateTone = (state: LeafState): Tone | undefined => tones[state];

/** Said beside a row, where its sign alone doesn't tell what to do. */
export const stateText: Readonly<Partial<Record<LeafState, string>>> = {
  partial: "partiel",
  critical: "à résoudre",
  warning: "à compléter",
  info: "à valider",
  skipped: "passé",
  rejected: "Rejeté",
};

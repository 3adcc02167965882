import type { InitStep } from "../../../bridge/shell";

/** What the window says while the migration runs, and from when on, counted from its opening. */
export const statusLines = [
  { text: "Just a moment...", after: 0 },
  { text: "Migrating your database", after: 3_000 },
  { text: "This may take a couple of minutes", after: 9_000 },
] as const;

const smallestShown = 25;

export function statusText(phase: InitStep["phase"] | undefined, line: number): string {
  if (phase === "done") return "All done";
  return (phase === "sqlite_waiting" && statusLines[line]?.text) || statusLines[0].text;
}

/** The bar begins at a quarter, so that a slow beginning doesn't look like a standstill. */
export function shownProgress(phase: InitStep["phase"] | undefined, percent: number): number {
  return phase === "done" ? 100 : Math.min(100, Math.max(smallestShown, percent));
}

/*
 * Shows how far the initialization has come. Phase, line and percentage are signals, from which
 * the text and the bar are derived. The phase comes from `awaitInitialization`, and its "done"
 * also from the migration reports, while timers move the line on. Once the phase is "done", from
 * whichever source, an effect waits for `completionDelay` and calls `loadingWindowComplete`.
 */
import { createEffect, createSignal, onCleanup, onMount } from "solid-js";
import type { Api } from "../../../bridge/api";
import type { InitStep } from "../../../bridge/shell";
import { Splash } from "../../kit/marks/marks";
import { Progress } from "./progress";
import { shownProgress, statusLines, statusText } from "./status";
import "./loading-window.css";

/** Time to read that all is done before the window goes. */
const completionDelay = 1_000;

type LoadingApi = Pick<
  Api,
  "awaitInitialization" | "onSqliteMigrationProgress" | "loadingWindowComplete"
>;

/** Shown while the agent server makes its database for the first time. */
export function LoadingWindow(props: { api: LoadingApi }) {
  const [phase, setPhase] = createSignal<InitStep["phase"]>();
  const [line, setLine] = createSignal(0);
  const [percent, setPercent] = createSignal(0);
  const shown = () => shownProgress(phase(), percent());

  // A failed start is told by the main window.
  props.api.awaitInitialization((step) => setPhase(step.phase)).catch(() => {});

  onMount(() => {
    // The timers run from the mount on, whatever the phase: a migration that begins after 4
    // seconds shows the line with index 1 at once.
    const timers = statusLines.map(({ after }, index) => setTimeout(() => setLine(index), after));
    const stopListening = props.api.onSqliteMigrationProgress((report) => {
      // Kept as reported; `shownProgress` sets the bounds when the bar is drawn.
      if (report.type === "InProgress") setPercent(report.value);
      if (report.type === "Done") setPhase("done");
    });
    onCleanup(() => {
      for (const timer of timers) clearTimeout(timer);
      stopListening();
    });
  });

  createEffect(() => {
    // Setting "done" twice doesn't run this again, as the signal's value stays the same. If the
    // phase changes or the window is disposed of within the delay, the cleanup stops the call.
    if (phase() !== "done") return;
    const timer = setTimeout(() => props.api.loadingWindowComplete(), completionDelay);
    onCleanup(() => clearTimeout(timer));
  });

  return (
    <main data-component="loading-window">
      <Splash class="loading-window-mark" />
      <p aria-live="polite">{statusText(phase(), line())}</p>
      <Progress
        value={shown()}
        aria-label="Database migration progress"
        getValueLabel={({ value }) => `${Math.round(value)}%`}
      />
    </main>
  );
}

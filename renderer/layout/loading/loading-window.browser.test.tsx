/*
 * Runs the loading window on a fake clock against a hand-made bridge. `open` keeps the listeners
 * that the window registers, so a test plays the bridge's part through `step` and `report`, then
 * reads the paragraph and the bar's spoken value. The tests move the clock themselves, since both
 * the lines of text and the closing delay hang on timers.
 */
import { render } from "solid-js/web";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { InitStep, MigrationProgress } from "../../../bridge/shell";
import { LoadingWindow } from "./loading-window";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

function open() {
  let step: (step: InitStep) => void = () => {};
  let report: (report: MigrationProgress) => void = () => {};
  const complete = vi.fn();
  const api = {
    awaitInitialization: (listener: typeof step) => {
      step = listener;
      // Initialization fails in all these tests, so the window also has to catch the rejection:
      // left unhandled, it would fail the run.
      return Promise.reject(new Error("the agent server failed"));
    },
    onSqliteMigrationProgress: (listener: typeof report) => {
      report = listener;
      return () => {};
    },
    loadingWindowComplete: complete,
  };
  const host = document.createElement("div");
  onTestFinished(render(() => <LoadingWindow api={api} />, host));
  return {
    step: (phase: InitStep["phase"]) => step({ phase }),
    report: (next: MigrationProgress) => report(next),
    complete,
    text: () => host.querySelector("p")?.textContent,
    bar: () => host.querySelector("[role=progressbar]")?.getAttribute("aria-valuetext"),
  };
}

test("the text follows a migration by the time since the window opened", () => {
  const { step, text, bar } = open();
  expect([text(), bar()]).toEqual(["Just a moment...", "25%"]);
  vi.advanceTimersByTime(3_000);
  expect(text()).toBe("Just a moment...");
  step("sqlite_waiting");
  expect(text()).toBe("Migrating your database");
  // 3,000 and 6,000 make the 9,000 ms after which the third line is due; the step that came at
  // 3,000 doesn't start the count again.
  vi.advanceTimersByTime(6_000);
  expect(text()).toBe("This may take a couple of minutes");
});

test.each([
  [10, "25%"],
  [60.4, "60%"],
  [140, "100%"],
  [-5, "25%"],
])("progress %d shows %s", (value, shown) => {
  const { report, bar } = open();
  // 10 and -5 are raised to the least that is shown, 140 is cut to 100, and 60.4 is rounded only
  // in the label.
  report({ type: "InProgress", value });
  expect(bar()).toBe(shown);
});

test("the end of the migration is shown for a second, then told once", () => {
  const { step, report, complete, text, bar } = open();
  report({ type: "Done" });
  expect([text(), bar()]).toEqual(["All done", "100%"]);
  vi.advanceTimersByTime(900);
  expect(complete).not.toHaveBeenCalled();
  // A second "done" within the delay of 1,000 ms neither starts it again nor adds another call.
  step("done");
  vi.advanceTimersByTime(5_000);
  expect(complete).toHaveBeenCalledOnce();
});

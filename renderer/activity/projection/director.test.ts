/*
 * Checks in which order, and after what time, the director calls its executors. `open` builds a
 * director whose callbacks write short strings into `seen`, so a test projects events, moves the
 * fake clock by hand and compares the list.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createProjectionDirector, type ProjectionEvent } from "./director";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function open(isObserved = true) {
  const seen: string[] = [];
  // Keeps the string arguments alone: a view without a step is written as "view a", with nothing
  // for the missing one.
  const tell =
    (name: string) =>
    (...args: readonly unknown[]) =>
      void seen.push([name, ...args.filter((arg) => typeof arg === "string")].join(" "));
  const director = createProjectionDirector(
    {
      openView: tell("view"),
      openDeclarations: tell("declarations"),
      focusActions: tell("actions"),
      openActionTarget: tell("target"),
      showPipeline: tell("pipeline"),
      setActivity: (activity) => void seen.push(activity ? `works ${activity.status}` : "idle"),
      setHighlight: () => {},
    },
    () => isObserved,
  );
  return { ...director, seen };
}
const view = (viewId: string): ProjectionEvent => ({ kind: "view", viewId });
const returns: ProjectionEvent = { kind: "declarations", periodId: "p1", formCode: "CA3" };
const work = (status: "running" | "completed"): ProjectionEvent => ({
  kind: "activity",
  activity: { id: "1", label: "rapprochement", status },
});

test("each event stays for a moment; of one kind the last one that waits is shown", () => {
  const { project, seen } = open();
  for (const event of [view("a"), view("b"), returns, view("c")]) project(event);
  expect(seen).toEqual(["view a"]);
  // When the first hold ends, "c" has taken the place of "b" in the queue, still ahead of the
  // declarations that came between them.
  vi.advanceTimersByTime(800);
  expect(seen).toEqual(["view a", "view c"]);
  vi.advanceTimersByTime(800);
  expect(seen).toEqual(["view a", "view c", "declarations p1 CA3"]);
  vi.advanceTimersByTime(800);
  // "c" was the last view shown, so this repeat is dropped and the list stays at three.
  project(view("c"));
  vi.advanceTimersByTime(800);
  expect(seen).toHaveLength(3);
});

test("what waited through a pause passes quickly, what comes after takes its time", () => {
  const { project, replay, setPaused, seen } = open();
  setPaused(true);
  project(view("a"));
  project(returns);
  replay(view("b"));
  expect(seen).toEqual(["view b"]);
  setPaused(false);
  vi.advanceTimersByTime(1);
  expect(seen).toEqual(["view b", "view a", "declarations p1 CA3"]);
  project(view("c"));
  vi.advanceTimersByTime(1);
  project({ kind: "pipeline" });
  // This is still within the 800 ms hold of "c"; the next 200 ms go past it.
  vi.advanceTimersByTime(700);
  expect(seen.at(-1)).toBe("view c");
  vi.advanceTimersByTime(200);
  expect(seen.at(-1)).toBe("pipeline");
});

test("nobody waits for a window that isn't seen, nor for one that is gone", () => {
  const { project, dispose, seen } = open(false);
  for (const event of [view("a"), returns]) project(event);
  vi.advanceTimersByTime(1);
  expect(seen).toHaveLength(2);
  // The stage is free again, so "b" goes out at once; "c" has to wait for a timer, and `dispose`
  // drops it.
  for (const event of [view("b"), view("c")]) project(event);
  dispose();
  vi.advanceTimersByTime(5000);
  expect(seen.slice(2)).toEqual(["view b"]);
});

test("a tool at work is shown once, and for long enough to be read", () => {
  const { project, seen } = open();
  project(work("running"));
  vi.advanceTimersByTime(300);
  project(work("completed"));
  expect(seen).toEqual(["works running", "actions", "works completed"]);
  // 300 of the 900 ms have passed, so 600 are left, and 520 to settle: at 519 the end is one
  // millisecond away.
  vi.advanceTimersByTime(600 + 519);
  expect(seen).toHaveLength(3);
  vi.advanceTimersByTime(1);
  expect(seen.at(-1)).toBe("idle");
});

/*
 * Drives the refresh queue under fake timers with a loader that records each folder together with
 * how many were loading at that moment.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { createRefreshQueue } from "./refresh-queue";

test("folders load again two at a time, each once, and after a pause without another push", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let paused = true;
  let running = 0;
  const steps: string[] = [];
  const queue = createRefreshQueue({
    paused: () => paused,
    key: (directory) => directory.toLowerCase(),
    async bootstrapInstance(directory) {
      running++;
      await Promise.resolve();
      steps.push(`${directory}${running}`);
      running--;
    },
  });
  for (const directory of ["a", "b", "c", "gone", "A"]) queue.push(directory);
  queue.clear("gone");
  await vi.runAllTimersAsync();
  expect(steps).toEqual([]);

  paused = false;
  queue.resume();
  await vi.runAllTimersAsync();
  // "A" replaces "a" under the same key but keeps its place in the row. With two running, the
  // first to finish records 2 and the next 1.
  expect(steps).toEqual(["A2", "b1", "c1"]);
});

/*
 * Checks how long the loading window keeps a start waiting, on a faked clock that moves only when
 * a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeWindow } from "../fixtures/shell";
import { completeLoading, showLongStart } from "./loading-window";

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
});
afterEach(() => {
  vi.useRealTimers();
});

const never = new Promise<void>(() => {});

test("a quick start shows no loading window", async () => {
  const open = vi.fn(async () => fakeWindow().window);
  expect(await showLongStart(Promise.resolve(), open)).toBeUndefined();
  expect(open).not.toHaveBeenCalled();
});

// The window opens after 1,000 ms and is held for another 1,000 ms, so 1,900 ms is too early and
// 2,000 ms is enough.
test("a window that opened stays long enough to be read", async () => {
  const { window } = fakeWindow();
  const shown = vi.fn();
  void showLongStart(never, async () => window).then(shown);
  await vi.advanceTimersByTimeAsync(1_900);
  expect(shown).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  expect(shown).toHaveBeenCalledWith(window);
});

// Each row lets a different one of the promises raced in completeLoading win; the number is how
// far the clock moves, with 10,000 ms as the limit for a silent page.
test.each<[string, Promise<void>, boolean, number]>([
  ["its page has shown the end", Promise.resolve(), false, 0],
  ["it is closed", never, true, 0],
  ["its page stays silent", never, false, 10_000],
])("the start goes on when %s", async (_name, complete, closes, time) => {
  const { window, pushed } = fakeWindow();
  const completed = completeLoading(window, complete);
  expect(pushed).toEqual([["sqlite-migration-progress", { type: "Done" }]]);
  if (closes) await window.close();
  await vi.advanceTimersByTimeAsync(time);
  await completed;
});

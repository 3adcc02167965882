/*
 * Tests the two rules that keep session state small and writes rare: which session keys are given
 * up when there are too many, and when scroll positions are handed over for storing. Fake timers
 * make the pauses exact.
 */
import { expect, test, vi } from "vitest";
import { createScrollPersistence } from "./scroll";
import { pruneSessionKeys } from "./session-keys";

test("the sessions used longest ago are forgotten first, the current one never", () => {
  const sessions = { view: ["a", "b", "c"], tabs: ["c", "d"] };
  const forgotten = (keep: string | undefined, max: number, used: [string, number][] = []) =>
    pruneSessionKeys({ ...sessions, keep, max, used: new Map(used) });
  // In stored order the keys are a, b, c, d; none was used, so a is the oldest and the one beyond
  // three.
  expect(forgotten("d", 3)).toEqual(["a"]);
  // Use counts before stored order: d is kept, c and a follow by time of use, and b comes last,
  // which leaves a and b beyond two.
  expect(
    forgotten("d", 2, [
      ["c", 2],
      ["a", 1],
    ]),
  ).toEqual(["a", "b"]);
  expect(forgotten("d", 4)).toEqual([]);
  // Without a current session nothing is forgotten, even far above the limit.
  expect(forgotten(undefined, 1)).toEqual([]);
});

test("scroll positions are saved once the user rests, or at once when asked", () => {
  vi.useFakeTimers();
  const saved: unknown[] = [];
  const positions = createScrollPersistence({
    debounceMs: 250,
    getSnapshot: (key) => (key === "a" ? { review: { x: 0, y: 7 } } : undefined),
    onFlush: (key, all) => saved.push([key, all]),
  });
  expect(positions.scroll("a", "review")).toEqual({ x: 0, y: 7 });
  positions.setScroll("a", "review", { x: 0, y: 7 });
  vi.runAllTimers();
  // The position equals the stored one, so no save was started.
  expect(saved).toEqual([]);

  positions.setScroll("a", "context", { x: 0, y: 1 });
  vi.advanceTimersByTime(200);
  positions.setScroll("a", "context", { x: 0, y: 2 });
  vi.advanceTimersByTime(200);
  // 400 ms have passed since the first change but 200 since the second, which restarted the wait
  // of 250; the next 50 complete it.
  expect(saved).toEqual([]);
  vi.advanceTimersByTime(50);
  expect(saved).toEqual([["a", { review: { x: 0, y: 7 }, context: { x: 0, y: 2 } }]]);

  positions.setScroll("b", "review", { x: 0, y: 3 });
  positions.flushAll();
  expect(saved.slice(1)).toEqual([["b", { review: { x: 0, y: 3 } }]]);
  vi.useRealTimers();
});

/*
 * Drives the pace with a fake clock, so that hours pass at once and runs can be counted exactly.
 * The work is a timer of known length, since that length decides how long the pace rests and
 * whether it waits for quiet.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createPace } from "./pace";

afterEach(() => vi.useRealTimers());

test("thirty changes are read a few times, the last of them included", async () => {
  vi.useFakeTimers();
  const seen: number[] = [];
  let changes = 0;
  const pace = createPace(async () => {
    // Read before the wait, as real work sees only what was there when it began.
    const known = changes;
    await new Promise((resolve) => setTimeout(resolve, 100));
    seen.push(known);
  });
  for (; changes < 30; changes++) {
    void pace.ask();
    await vi.advanceTimersByTimeAsync(20);
  }
  // Asked after the last change, so a run that begins later must see 30.
  void pace.ask();
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen[0]).toBe(0);
  expect(seen.at(-1)).toBe(30);
  expect(seen.length).toBeLessThan(6);

  // The pace is idle, so this run starts at once; stop lets it end, and the next ask starts none.
  changes = 31;
  void pace.ask();
  pace.stop();
  await vi.advanceTimersByTimeAsync(1000);
  void pace.ask();
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen.at(-1)).toBe(31);
  expect(seen.filter((one) => one === 31)).toHaveLength(1);
});

test("what takes long is done once for a series, and now and then for one without end", async () => {
  vi.useFakeTimers();
  let count = 0;
  const pace = createPace(async () => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    count += 1;
  });
  const changeFor = async (seconds: number) => {
    for (let news = 0; news < seconds * 4; news++) {
      void pace.ask();
      await vi.advanceTimersByTimeAsync(250);
    }
  };
  void pace.ask();
  await vi.advanceTimersByTimeAsync(5_000);
  expect(count).toBe(1);

  // Asks come every 250 ms and each puts the 400 ms wait off again, so nothing runs until they
  // cease.
  await changeFor(2);
  expect(count).toBe(1);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(count).toBe(2);

  // No wait lasts beyond 3 seconds, so about six runs join the first two.
  await changeFor(20);
  expect(count).toBeGreaterThan(4);
  expect(count).toBeLessThan(10);
});

test("after a night's sleep in the middle of it, work is soon done again", async () => {
  vi.useFakeTimers();
  let count = 0;
  const pace = createPace(async () => {
    count += 1;
    if (count === 1) await new Promise((resolve) => setTimeout(resolve, 8 * 3_600_000));
  });
  void pace.ask();
  await vi.advanceTimersByTimeAsync(8 * 3_600_000);
  // A rest as long as the work would last eight more hours; it is cut to 3 seconds.
  void pace.ask();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(count).toBe(2);
});

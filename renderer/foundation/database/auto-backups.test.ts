/*
 * Moves fake time forward and checks how often a backup is tried and which notices follow.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { listen } from "../window-events";
import { startAutoBackups } from "./auto-backups";

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setInterval", "setTimeout"] });
});
afterEach(() => {
  vi.useRealTimers();
});

const full = () => Promise.reject(new Error("Disque plein"));

test.each([
  ["that was made is told", true, async () => true, [["success", undefined]]],
  ["that wasn't due isn't", true, async () => false, []],
  ["that failed is told", true, full, [["error", "Disque plein"]]],
  ["of a company that was closed meanwhile isn't missed", false, full, []],
])("a backup %s", async (_case, isReady, backUp, expected) => {
  const told: unknown[] = [];
  listen("tolvo-toast", ({ variant, description }) => told.push([variant, description]));
  startAutoBackups({ open: () => "1", isReady: () => isReady, backUp });
  // One whole period passes and the returned function is not called, so the single look comes from
  // the interval.
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(told).toEqual(expected);
});

test("a company is looked at soon after it has opened, then each hour", async () => {
  let looks = 0;
  const backUp = async () => {
    looks += 1;
    return false;
  };
  const opened = startAutoBackups({ open: () => "1", isReady: () => true, backUp });
  opened();
  // The look after opening comes at 10 s, well within this minute.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(looks).toBe(1);
  // The clock now reaches 3,660 s, past the interval's first tick at 3,600 s: that one counts from
  // the start, not from the opening.
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(looks).toBe(2);
});

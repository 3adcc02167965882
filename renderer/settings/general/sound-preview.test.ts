/*
 * Checks when demo sounds begin and end, with fake timers and a fake Audio class that writes each
 * start and each pause into one shared list.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { playDemoSound, stopDemoSound } from "./sound-preview";

const heard: string[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  heard.length = 0;
  vi.stubGlobal(
    "Audio",
    class {
      currentTime = 0;
      constructor(private readonly src: string) {}
      async play() {
        // Keeps the bare name: a path ending in "/alert-01.aac" is noted as "alert-01".
        heard.push(this.src.replace(/^.*\/|\.aac$/g, ""));
      }
      pause() {
        heard.push("end");
      }
    },
  );
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test("of the sounds on the way only the one that is rested on is heard, until the next", async () => {
  for (const id of ["alert-01", "alert-02", "alert-03"]) playDemoSound(id);
  await vi.advanceTimersByTimeAsync(150);
  expect(heard).toEqual(["alert-03"]);
  playDemoSound("nope-01");
  // The end is noted at once, before the new sound has waited its 100 ms.
  expect(heard).toEqual(["alert-03", "end"]);
  stopDemoSound();
  await vi.advanceTimersByTimeAsync(150);
  expect(heard).toHaveLength(2);
});

test("a sound that comes too late ends as it begins", async () => {
  playDemoSound("alert-01");
  // The synchronous advance fires the timer but leaves its promises pending, so the stop falls
  // between the start and its result.
  vi.advanceTimersByTime(100);
  stopDemoSound();
  await vi.runAllTimersAsync();
  expect(heard).toEqual(["alert-01", "end"]);
});

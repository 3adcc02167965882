/*
 * Runs `inTurn` on real files in a temporary folder: two rivals in one process, a turn left
 * behind, and a folder that doesn't exist.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { inTurn } from "./turn.mjs";

function turnFile(): string {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-turn-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return join(folder, "turn");
}

test("two never work at once, and the second one hears that it waits", async () => {
  const file = turnFile();
  const steps: string[] = [];
  const work = async () => {
    steps.push("begins");
    await pause(50);
    steps.push("ends");
  };
  const onWait = vi.fn();
  await Promise.all([inTurn(file, work, onWait), inTurn(file, work, onWait)]);
  expect(steps).toEqual(["begins", "ends", "begins", "ends"]);
  // Both calls share this spy, so one call in all means that whoever came first never waited.
  expect(onWait).toHaveBeenCalledOnce();
  expect(readdirSync(join(file, ".."))).toEqual([]);
});

test("what a killed process left holds nobody back, though its number is that of a living one", async () => {
  const file = turnFile();
  // Nobody renews this sign, so after 200 ms of unchanged content the file is removed and the turn
  // taken.
  writeFileSync(file, `${process.pid} 7`);
  const work = vi.fn(async () => {});
  await inTurn(file, work, undefined, 200);
  expect(work).toHaveBeenCalledOnce();
});

test("where nobody may write, the work itself says so", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const work = async () => {
    // Lets several signs of life come due; their failed writes must not hide the error of the
    // work.
    vi.advanceTimersByTime(5_000);
    throw new Error("EACCES: npm ci");
  };
  await expect(inTurn(join(turnFile(), "missing/turn"), work)).rejects.toThrow("npm ci");
});

/*
 * Runs the connection check on a fake clock and looks at both its answer and the moment it comes.
 * `timed` plays a server that turns healthy after a given time.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ServerConnection } from "../../sync/connections/connection";
import { checkConnection } from "./check";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const http = { url: "http://a" };
const local: ServerConnection = { type: "sidecar", variant: "base", http };
const remote: ServerConnection = { type: "http", http };

async function timed(
  connection: ServerConnection,
  mode: "blocking" | "background",
  upAfter: number,
) {
  const start = Date.now();
  const up = async () => ({ healthy: Date.now() - start >= upAfter });
  const result = checkConnection(connection, mode, up).then((healthy) => ({
    healthy,
    after: Date.now() - start,
  }));
  // Goes past the check's limit of ten seconds, so every case has settled; with the clock standing
  // still, a pending one would never end.
  await vi.advanceTimersByTimeAsync(11_000);
  return result;
}

test.each([
  ["a ready local server keeps the splash for its moment", local, "blocking", 0, true, 1_200],
  ["a local server gets the time to come up", local, "blocking", 4_000, true, 4_000],
  ["nobody waits longer than ten seconds", local, "blocking", 60_000, false, 10_000],
  ["a remote server is asked once", remote, "blocking", 60_000, false, 1_200],
  ["a background check takes the first answer", local, "background", 60_000, false, 0],
] as const)("%s", async (_what, connection, mode, upAfter, healthy, after) => {
  const outcome = await timed(connection, mode, upAfter);
  expect(outcome.healthy).toBe(healthy);
  expect(outcome.after).toBeGreaterThanOrEqual(after);
  // A local server is asked again every 50 ms, so the answer may come shortly after the server is
  // up.
  expect(outcome.after).toBeLessThan(after + 100);
});

test("a splash that the page has painted before is shown no longer for that", async () => {
  const ready = checkConnection(local, "blocking", async () => ({ healthy: true }), 900);
  // Of the 1,200 ms, 900 have been shown, which leaves 300. At 301 the check must have settled;
  // otherwise "waits" wins the race.
  await vi.advanceTimersByTimeAsync(301);
  expect(await Promise.race([ready, "waits"])).toBe(true);
});

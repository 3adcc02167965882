import { execFileSync } from "node:child_process";
import { expect, test, vi } from "vitest";
import { startApplication } from "./support/application";

/** Running processes with their parents. */
function processes(): Map<number, number> {
  const lines = execFileSync("ps", ["-eo", "pid=,ppid=,stat="], { encoding: "utf8" }).split("\n");
  return new Map(
    lines
      .map((line) => line.trim().split(/\s+/))
      .filter(([, , state]) => state && !state.startsWith("Z"))
      .map(([pid, parent]) => [Number(pid), Number(parent)]),
  );
}

/** A process and all that it started, however deep. */
function family(pid: number, all = processes()): number[] {
  const children = [...all].filter(([, parent]) => parent === pid);
  return [pid, ...children.flatMap(([child]) => family(child, all))];
}

test("the application opens its window, takes a later link, and ends with all it started", async () => {
  const application = await startApplication();
  const { page } = application;
  await page.waitForFunction(() => document.body.textContent.trim() !== "");
  expect(await page.title()).toContain("Tolvo");
  const server = await page.evaluate(() => window.api.awaitInitialization(() => {}));
  expect(server.url).toMatch(/^http:\/\/127\.0\.0\.1:\d+$/);

  const links = page.evaluate(() => new Promise((resolve) => window.api.onDeepLink(resolve)));
  expect(await application.startAgain("tolvo://second", "--other")).toBe(0);
  expect(await links).toEqual(["tolvo://second"]);
  // The page has taken it: after a reload it is not followed again.
  expect(await page.evaluate(() => window.api.consumeInitialDeepLinks())).toEqual([]);

  const started = family(application.process.pid ?? 0);
  expect(started.length).toBeGreaterThan(2);
  expect(await application.stop()).toBe(0);
  await vi.waitFor(() => expect(started.filter((pid) => processes().has(pid))).toEqual([]));
});

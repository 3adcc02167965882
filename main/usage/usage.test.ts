/*
 * Checks the field rules by themselves, UsageEvents against a real HTTP server on this machine,
 * and ScreenTime on a fake clock. The server stores the events of each request in batches and
 * replies with answer, which a test may set before it flushes. Each test gets its own folder and
 * server; two UsageEvents opened in one test share the folder and so act as two runs of one
 * installation.
 */
import { existsSync } from "node:fs";
import { mkdtemp, readFile, rm, stat } from "node:fs/promises";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { json } from "node:stream/consumers";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ScreenTime } from "./screen-time";
import { redactStack, sanitizeFields } from "./sent-fields";
import { UsageEvents } from "./usage-events";

let userData: string;
let cloud: Server;
let answer: string;
let batches: Record<string, unknown>[][];
beforeEach(async () => {
  userData = await mkdtemp(join(tmpdir(), "tolvo-usage-"));
  batches = [];
  answer = "{}";
  cloud = createServer(async (request, response) => {
    const body = (await json(request)) as { events: Record<string, unknown>[] };
    batches.push(body.events);
    response.end(answer);
  });
  await new Promise<void>((resolve) => cloud.listen(0, "127.0.0.1", resolve));
});
// Runs after a failed test too, so fake timers and stubbed variables do not reach the next one.
afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  cloud.closeAllConnections();
  cloud.close();
  await rm(userData, { recursive: true, force: true });
});

const open = () => {
  const { port } = cloud.address() as AddressInfo;
  const options = { userData, channel: "prod", appVersion: "1.2.3" } as const;
  return new UsageEvents({ ...options, cloud: `http://127.0.0.1:${port}` });
};

// The 97 letters show the limits: 96 for model, 64 for tool. In the last row the crumb without a
// type and the null go, and so does amount.
test.each([
  [{ event: "a b" }, undefined],
  [{ event: "a!" }, undefined],
  [
    { event: "a/b", model: "m".repeat(97), tool: "t".repeat(97), siren: "123456789" },
    { event: "a:b", model: "m".repeat(96), tool: "t".repeat(64) },
  ],
  [
    { event: "a", count: -1, calls: 2.9, inputTokens: 1e9 },
    { event: "a", calls: 2, inputTokens: 1e8 },
  ],
  [
    { event: "a", breadcrumbs: [{ status: "ok" }, { tool: "x", type: "call", amount: 1 }, null] },
    { event: "a", breadcrumbs: [{ type: "call", tool: "x" }] },
  ],
])("%j is sent as %j", (input, sent) => {
  expect(sanitizeFields(input)).toEqual(sent);
});

test("stacks lose paths, addresses and user names", () => {
  const stack = `at a (/home/Jean Dupont/app/x.js:1:2) at b (https://a.fr/x?y) at c (file:///a/b.js)
    at d (/Users/marie/x.js) at e (D:\\data\\x.js)`;
  expect(redactStack(stack, "/home/Jean Dupont")).toBe(
    `at a (/<path>) at b (<url>) at c (file://<redacted>)
    at d (/<path>) at e (<path>)`,
  );
  // The home folder has a blank, at which the user pattern would stop, so it must be replaced as a
  // whole first.
  const windows = "at a (C:\\Users\\Jean Dupont\\x.js:1)";
  expect(redactStack(windows, "C:\\Users\\Jean Dupont")).toBe("at a (<path>)");
  expect(redactStack("x ".repeat(3000))).toHaveLength(1200);
});

test("events leave in batches, under one anonymous hash for the installation", async () => {
  const usage = open();
  await usage.recordFirstRun();
  for (let count = 0; count < 101; count += 1) usage.queueUsageEvent({ event: "step", count });
  usage.recordErrorEvent("main_error", new TypeError("SIREN 123456789"), "main");
  await Promise.all([usage.flushUsageEvents(), usage.flushUsageEvents()]);

  // The first run sends its one event alone. Then 101 steps and the error make 102; the queue
  // keeps the last 100, so counts 0 and 1 are gone and five batches of 20 remain. Both flushes
  // share one promise.
  expect(batches.map((events) => events.length)).toEqual([1, 20, 20, 20, 20, 20]);
  expect(batches[1]?.[0]).toMatchObject({ event: "step", count: 2, channel: "prod" });
  const error = batches.at(-1)?.at(-1);
  expect(error).toMatchObject({ event: "main_error", errorClass: "TypeError", where: "main" });
  expect(error?.stackFingerprint).toHaveLength(32);
  expect(JSON.stringify(batches)).not.toContain("123456789");

  const id = join(userData, "usage/installation-id.local");
  expect((await stat(id)).mode & 0o777).toBe(0o600);
  // The 32 random bytes give 43 characters, and encoding those again gives 58.
  expect(await readFile(id, "utf8")).toMatch(/^tolvo-local-secret:v1:[\w-]{58}\n$/);
  const { TOLVO_INSTALLATION_HASH } = open().usageEnvironment();
  expect(batches[0]?.[0]?.installationHash).toBe(TOLVO_INSTALLATION_HASH);
  // Finds the mark of the first run and sends nothing, so the batches stay at six.
  await open().recordFirstRun();
  expect(batches).toHaveLength(6);
});

test("a cloud out of reach holds the end up once, not for each batch", async () => {
  let asked = 0;
  cloud.removeAllListeners("request").on("request", (request) => {
    asked += 1;
    request.destroy();
  });
  const usage = open();
  for (let count = 0; count < 60; count += 1) usage.queueUsageEvent({ event: "step", count });
  await usage.flushUsageEvents();
  // 60 events would make three batches; the first failure ends the loop.
  expect(asked).toBe(1);
});

test("the cloud, a developer and an empty address switch events off", async () => {
  answer = '{"disabled": true}';
  const usage = open();
  usage.queueUsageEvent({ event: "a" });
  await usage.flushUsageEvents();
  usage.queueUsageEvent({ event: "b" });
  await usage.flushUsageEvents();
  expect(batches).toHaveLength(1);
  expect(usage.usageEnvironment()).toEqual({});

  // Removed so that the last line can show that recordFirstRun, once switched off, writes nothing.
  await rm(join(userData, "usage"), { recursive: true });
  vi.stubEnv("TOLVO_DIAGNOSTICS_DISABLED", "1");
  await open().recordFirstRun();
  expect(existsSync(join(userData, "usage"))).toBe(false);
});

test("the time of a screen counts while its window has the focus", () => {
  vi.useFakeTimers();
  let focused = true;
  const events: unknown[] = [];
  const time = new ScreenTime({ queueUsageEvent: (event) => events.push(event) }, () => focused);
  const spend = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);
  time.start();
  spend(4);
  time.recordUsageScreen("bank");
  spend(6);
  time.recordUsageScreen("bank");
  focused = false;
  time.flushScreenTime();
  spend(100);
  // The 4 seconds in session are under the limit of 5. The second "bank" changes nothing, and the
  // 100 seconds without focus are not counted.
  expect(events).toEqual([
    { event: "screen_time_daily", screen: "bank", durationSeconds: 6, openCount: 1 },
  ]);
  focused = true;
  time.start();
  spend(16 * 60);
  // The timer fires at 900 seconds; the last minute is still running.
  expect(events.at(-1)).toMatchObject({ screen: "bank", durationSeconds: 900, openCount: 1 });
});

/*
 * Runs spawnSidecar against small scripts in real processes, and once against a hand-made process
 * under fake timers. The start helper writes a script to a new temporary folder, behind a prelude
 * that defines post and received, and hands back the pending sidecar with mocks of its callbacks.
 * The tests follow a server from its ready message through the health checks to its stop, and
 * through the ways in which a start can fail.
 */
import { EventEmitter } from "node:events";
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { UtilityProcess } from "../../platform/shell/shell";
import { spawnUtilityProcess } from "../../platform/shell/utility-process";
import { choosePort } from "../network/port";
import { type SidecarOptions, type SidecarTimes, spawnSidecar } from "./spawn";

const usualTimes: SidecarTimes = { ready: 60_000, stopGrace: 30_000, healthInterval: 10 };

/** Starts a script in place of the agent server's; `post` is its way to the main process. */
async function start(script: string, times: Partial<SidecarTimes> = {}) {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-sidecar-"));
  const path = join(folder, "sidecar.mjs");
  writeFileSync(
    path,
    `const post = (message) => process.parentPort.postMessage(message);
     const received = (type, act) => process.parentPort.on("message", ({ data }) => {
       if (data.type === type) act(data);
     });
     ${script}`,
  );
  const heard = {
    onSqliteProgress: vi.fn(),
    onStdout: vi.fn(),
    onStderr: vi.fn(),
    onExit: vi.fn(),
  } satisfies Partial<SidecarOptions>;
  const sidecar = spawnSidecar(
    { spawnUtility: spawnUtilityProcess },
    {
      script: path,
      hostname: "127.0.0.1",
      port: await choosePort(),
      password: "secret",
      userDataPath: folder,
      needsMigration: false,
      env: { PATH: process.env.PATH ?? "" },
      times: { ...usualTimes, ...times },
      ...heard,
    },
  );
  // Rejections are awaited by the test, not by this function.
  sidecar.catch(() => {});
  // The promise goes out inside an object: returned by itself, it would be awaited here, and a
  // failed start would reject this function too.
  return { sidecar, heard, path };
}

/**
 * Refuses the first health check and accepts from the second on, so health.wait resolves only if
 * the check is repeated.
 */
const listening = `
  const { createServer } = await import("node:http");
  received("start", ({ port, password }) => {
    const expected = "Basic " + Buffer.from("ferrolin:" + password).toString("base64");
    let asked = 0;
    createServer(({ url, headers }, response) => {
      asked += 1;
      const known = url === "/global/health" && headers.authorization === expected;
      response.writeHead(known && asked > 1 ? 200 : 401).end();
    }).listen(port, "127.0.0.1", () => post({ type: "ready" }));
  });`;

test("a server is healthy once it says so, and stops once however often it is asked", async () => {
  const { sidecar, heard } = await start(`${listening}
    received("stop", () => {
      console.log("stopping");
      setTimeout(() => process.exit(0), 20);
    });`);
  const { listener, health } = await sidecar;
  await health.wait;

  // Both calls share one stop. A second message would make the script print "stopping" again.
  await Promise.all([listener.stop(), listener.stop()]);
  expect(heard.onExit).toHaveBeenCalledExactlyOnceWith(0);
  expect(heard.onStdout).toHaveBeenCalledExactlyOnceWith("stopping");
});

test("a server that ignores the request to stop is killed", async () => {
  const { sidecar, heard } = await start(listening, { stopGrace: 50 });
  // The script has no handler for "stop", so it is killed after 50 ms. This promise resolves once
  // the kill is asked for, not when the process has ended, hence the wait for onExit.
  await (await sidecar).listener.stop();
  await vi.waitFor(() => expect(heard.onExit).toHaveBeenCalled());
});

test("whoever waits for the health of a server that has gone hears of it", async () => {
  // It says that it is ready but opens no port, so the checks go on until the process ends.
  const { sidecar } = await start('post({ type: "ready" }); setTimeout(() => process.exit(), 50)');
  const { health } = await sidecar;
  await expect(health.wait).rejects.toThrow("Sidecar exited before health check passed");
});

test("a start may last as long as it reports progress, and no longer", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const events = new EventEmitter();
  const hear = (name: string) => (listener: (...values: never[]) => void) => {
    events.on(name, listener as () => void);
    return () => events.off(name, listener as () => void);
  };
  const slow: UtilityProcess = {
    post: () => {},
    // Ends at once when killed, as spawnSidecar does once the limit has passed.
    kill: () => events.emit("exit", 1, "killed"),
    onMessage: hear("message"),
    onOutput: hear("output"),
    onError: hear("error"),
    onExit: hear("exit"),
  };
  const onSqliteProgress = vi.fn();
  const quiet = { onStdout: () => {}, onStderr: () => {}, onExit: () => {}, onSqliteProgress };
  const place = { script: "sidecar.js", hostname: "127.0.0.1", port: 1, password: "", env: {} };
  const options = { ...place, ...quiet, userDataPath: "", needsMigration: true };
  // Catching here turns the rejection into text, and keeps it from going unhandled while the clock
  // is moved.
  const outcome = spawnSidecar({ spawnUtility: () => slow }, options).catch(String);
  // Five steps of 50 seconds make 250, far beyond the limit of 60, yet each report comes 10
  // seconds before the limit and starts it anew.
  for (let value = 20; value <= 100; value += 20) {
    await vi.advanceTimersByTimeAsync(50_000);
    events.emit("message", { type: "sqlite", progress: { type: "InProgress", value } });
  }
  expect(onSqliteProgress).toHaveBeenCalledTimes(5);
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  expect(await outcome).toContain("Sidecar did not become ready within 60000ms: sidecar.js");
});

// The interval keeps the first script alive after its error, so its exit shows that it was killed.
// The second ends by itself.
test.each([
  [
    "reports an error",
    `post({ type: "error", error: { message: "port taken", stack: "at listen" } });
     setInterval(() => {}, 1000);`,
    "port taken",
  ],
  ["ends early", "process.exit(3)", "Sidecar exited before ready with code 3"],
])("a server that %s fails to start and leaves no process", async (_name, script, message) => {
  const { sidecar, heard } = await start(script);
  await expect(sidecar).rejects.toThrow(message);
  await vi.waitFor(() => expect(heard.onExit).toHaveBeenCalled());
});

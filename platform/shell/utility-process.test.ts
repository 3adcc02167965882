/*
 * Starts real processes from small scripts and checks what comes back through their handles:
 * messages, output, and the exit code with its reason. One helper writes the script, starts it and
 * listens for its end before the test goes on, so that an early exit isn't missed. The scripts
 * share one temporary folder, which also serves as their working directory and goes once the tests
 * are over.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import type { UtilityProcess } from "./shell";
import { spawnUtilityProcess } from "./utility-process";

const folder = mkdtempSync(join(tmpdir(), "tolvo-utility-"));

afterAll(() => rmSync(folder, { recursive: true }));

function run(code: string): { child: UtilityProcess; exit: Promise<[number, string]> } {
  const script = join(folder, `${Math.random()}.mjs`);
  writeFileSync(script, code);
  const child = spawnUtilityProcess(script, { serviceName: "essai", cwd: folder, env: { A: "b" } });
  const exit = new Promise<[number, string]>((resolve) => {
    child.onExit((...end) => resolve(end));
  });
  return { child, exit };
}

test("messages sent before the script listens arrive, in order and with their types", async () => {
  const { child, exit } = run(`
    await new Promise((resolve) => setTimeout(resolve, 50));
    process.parentPort.on("message", ({ data }) => {
      process.parentPort.postMessage({ data, env: Object.keys(process.env), cwd: process.cwd() });
      if (data === "end") process.exit(3);
    });`);
  const received: unknown[] = [];
  child.onMessage((message) => received.push(message));
  // Sent while the script still sleeps for its 50 ms. The port takes messages from the process
  // only once a listener is added, so a lost or reordered one would show here.
  child.post(new Uint8Array([1, 255]));
  child.post("end");
  expect(await exit).toEqual([3, "abnormal-exit"]);
  const surroundings = { env: ["A"], cwd: folder };
  expect(received).toEqual([
    { data: new Uint8Array([1, 255]), ...surroundings },
    { data: "end", ...surroundings },
  ]);
});

test("output is passed on, and a silent process can be killed", async () => {
  const { child, exit } = run(
    `console.log("é"); console.error("x"); process.parentPort.on("message", () => {});`,
  );
  const output = vi.fn();
  child.onOutput(output);
  await vi.waitFor(() => expect(output).toHaveBeenCalledTimes(2));
  expect(output.mock.calls).toEqual(
    expect.arrayContaining([
      ["stdout", "é\n"],
      ["stderr", "x\n"],
    ]),
  );
  child.kill();
  // A signal leaves no exit code; the handle then gives 1.
  expect(await exit).toEqual([1, "killed"]);
});

test.skipIf(process.platform === "win32").each([
  ["ends", "process.exit(0)"],
  ["is killed", "process.kill(process.pid, 'SIGKILL')"],
])("what hangs of a process that %s goes with it", async (_how, end) => {
  const { child, exit } = run(`
    import { spawn } from "node:child_process";
    const hanging = spawn("sleep", ["60"], { stdio: "ignore" });
    process.parentPort.postMessage(hanging.pid);
    process.parentPort.on("message", () => ${end});`);
  const hanging = await new Promise<unknown>((resolve) => child.onMessage(resolve));
  child.post("end");
  await exit;
  // Signal 0 does nothing to a process but fails with ESRCH once it is gone. That may take a
  // moment after the parent's exit, hence the repeated tries.
  await vi.waitFor(() => expect(() => process.kill(Number(hanging), 0)).toThrow("ESRCH"));
});

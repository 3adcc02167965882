/*
 * Drives a slot with real Node processes made from one-line scripts. Each script appends its
 * process id to a file in a fresh folder, so the tests can count starts and look for survivors.
 * The folder is made before each test and removed after it.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ToolServerSlot } from "./slot";

let directory: string;
beforeEach(() => {
  directory = mkdtempSync(join(tmpdir(), "tool-server-"));
});
afterEach(() => rmSync(directory, { recursive: true }));

/** A tool server made of one line; it notes its starts. */
function open(line: string): ToolServerSlot {
  // The bare "starts" lands in the test's folder because the program runs there.
  const script = `fs.appendFileSync("starts", process.pid + "\\n"); ${line}`;
  const program = { command: [process.execPath, "-e", script], directory, env: {} };
  return new ToolServerSlot(
    () => program,
    true,
    () => {},
  );
}

const starts = () => readFileSync(join(directory, "starts"), "utf8").trim().split("\n");

test("a program that never answers doesn't outlive the server", async () => {
  const slot = open("setInterval(() => {}, 1000)");
  const running = slot.running();
  // The file can exist before its content does; an empty one gives 0, so the wait goes on until
  // there is a real id.
  await vi.waitUntil(() => existsSync(join(directory, "starts")) && Number(starts()[0]) > 0);
  // Closing aborts the start, which kills the process and rejects `running`; both are awaited
  // together so that the rejection has a handler in time.
  await Promise.all([slot.close(), expect(running).rejects.toThrow()]);
  // Signal 0 kills nothing: it throws once no process has that id.
  await vi.waitFor(() => expect(() => process.kill(Number(starts()[0]), 0)).toThrow());
});

test("a program that doesn't start is tried again only when somebody asks for it", async () => {
  const slot = open("process.exit(1)");
  await expect(slot.running()).rejects.toThrow();
  // Falls within the 30 seconds that a failure holds, so it rejects without a second start.
  await expect(slot.running()).rejects.toThrow();
  expect(starts()).toHaveLength(1);
  await expect(slot.connect()).rejects.toThrow();
  expect(starts()).toHaveLength(2);
});

test("a list of tools without end is cut", async () => {
  const slot = open(`
    const answers = {
      initialize: { protocolVersion: "2025-06-18", capabilities: { tools: {} }, serverInfo: { name: "a", version: "1" } },
      "tools/list": { tools: [{ name: "a", inputSchema: { type: "object" } }], nextCursor: "a" },
    };
    readline.createInterface({ input: process.stdin }).on("line", (line) => {
      const { id, method } = JSON.parse(line);
      if (id !== undefined) console.log(JSON.stringify({ jsonrpc: "2.0", id, result: answers[method] }));
    });`);
  const tools = await (await slot.running()).tools();
  // Every page names a next one, so reading stops after 50 pages of one tool each.
  expect(tools.length).toBeLessThan(100);
  await slot.close();
});

/*
 * Runs a real tool server to check that retiring it waits for a call that follows directly on the
 * last one.
 */
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startToolProcess } from "./process";

test("a process that is to end still takes the call for which it was being prepared", async () => {
  const command = [process.execPath, join(import.meta.dirname, "../testing/tool-server.mjs")];
  const program = { command, directory: tmpdir(), env: {} };
  const server = await startToolProcess(program, new AbortController().signal);
  const told = server.call({ name: "set_database", args: { dsn: "postgresql://a:b@c/d" } });
  server.retire();
  await told;
  // The first call's end only schedules the idle check with `setImmediate`; this call is counted
  // as running before that check comes.
  expect(await server.call({ name: "query", args: {} })).toMatchObject({
    structuredContent: { database: "postgresql://a:b@c/d" },
  });
  await expect.poll(() => server.closed).toBe(true);
});

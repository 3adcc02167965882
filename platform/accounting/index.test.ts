import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { rolldown } from "rolldown";
import { expect, test } from "vitest";
import { openTestBooks } from "./testing/books";

test("the built program serves its tools over standard input and output, and keeps the address to itself", async () => {
  const home = await mkdtemp(join(tmpdir(), "tolvo-accounting-"));
  const program = join(home, "index.mjs");
  const bundle = await rolldown({ input: join(import.meta.dirname, "index.ts"), platform: "node" });
  await bundle.write({ file: program, format: "esm", codeSplitting: false });
  await bundle.close();
  const books = await openTestBooks();
  const transport = new StdioClientTransport({
    command: process.execPath,
    args: [program],
    cwd: home,
    env: { TOLVO_WORKDIR: books.folder },
    stderr: "pipe",
  });
  let log = "";
  transport.stderr?.on("data", (text) => {
    log += text;
  });
  const client = new Client({ name: "test", version: "1.0.0" });
  try {
    await client.connect(transport);
    const { tools } = await client.listTools();
    const action = tools.find(({ name }) => name === "period_action")?.inputSchema.properties
      ?.action;
    expect(action).toMatchObject({ enum: expect.arrayContaining(["CLOSE", "REOPEN"]) });
    const identity = tools.find(({ name }) => name === "init_company")?.inputSchema;
    expect(identity?.required).toEqual(["siren", "name"]);
    const call = async (name: string, args: Record<string, unknown>) =>
      client.callTool({ name, arguments: args, _meta: { "tolvo/actor": "USER" } });
    const answers = [
      await call("set_database", { dsn: books.address }),
      await call("database_health", {}),
      await call("set_database", { dsn: `${books.address}_absent` }),
    ];
    expect(answers.map(({ isError }) => isError)).toEqual([false, false, true]);
    const told = JSON.stringify(answers) + log;
    expect(told).not.toContain(new URL(books.address).password);
    expect(told).not.toContain("postgresql:");
  } finally {
    await client.close();
    await books.close();
    await rm(home, { recursive: true, force: true });
  }
});

/*
 * Bundles the accounting program into a temporary folder and talks to it as a separate process,
 * against real test books. One test uses the protocol's own stdio client and checks the tool
 * schemas and that the database address does not leak; the other uses the agent server's transport
 * and checks the form in which query results arrive. Both share the bundle and the books, and each
 * starts a process of its own, which has to be given the database before it is queried.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { rolldown } from "rolldown";
import { afterAll, beforeAll, expect, test } from "vitest";
import { ProcessTransport } from "../agent-server/tool-servers/transport";
import { openTestBooks, type TestBooks } from "./testing/books";

let home: string;
let program: string;
let books: TestBooks;
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "tolvo-accounting-"));
  program = join(home, "index.mjs");
  const bundle = await rolldown({ input: join(import.meta.dirname, "index.ts"), platform: "node" });
  // The processes are started from this one path, so all chunks have to end up in a single file.
  await bundle.write({ file: program, format: "esm", codeSplitting: false });
  await bundle.close();
  books = await openTestBooks();
});
afterAll(async () => {
  await books.close();
  await rm(home, { recursive: true, force: true });
});

test("the built program serves its tools over standard input and output, and keeps the address to itself", async () => {
  const transport = new StdioClientTransport({
    command: process.execPath,
    args: [program],
    cwd: home,
    env: { TOLVO_WORKDIR: books.folder },
    stderr: "pipe",
  });
  // Gathers standard error, which the transport offers only because it is set to "pipe". The
  // secrecy check below then covers the log as well as the answers.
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
    expect(identity?.required).toEqual(["siren"]);
    const call = async (name: string, args: Record<string, unknown>) =>
      client.callTool({ name, arguments: args, _meta: { "tolvo/actor": "USER" } });
    // The calls run one after the other, since the health check needs the database set before it.
    // The last one names a database that isn't there: the text of a failure must not show the
    // address either.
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
  }
});

test("a table reaches the agent server as the page is to read it", async () => {
  const command = [process.execPath, program];
  const env = { TOLVO_WORKDIR: books.folder };
  const client = new Client({ name: "test", version: "1.0.0" });
  await client.connect(new ProcessTransport({ command, directory: home, env }));
  const call = async (name: string, args: Record<string, unknown>) =>
    client.callTool({ name, arguments: args, _meta: { "tolvo/actor": "USER" } });
  try {
    await call("set_database", { dsn: books.address });
    const sql = "SELECT 'Dépôt n\u202f' || n AS label FROM generate_series(1, 2) n";
    // Sent together over one connection; Promise.all keeps the order of the calls, whichever is
    // answered first.
    const answers = await Promise.all([
      call("query", { sql, packed: true }),
      call("query", { sql }),
      call("query", { sql: "SELECT nothing" }),
    ]);
    const told = answers.map(({ structuredContent }) => {
      // A result comes as a buffer of JSON text under written, a failure as a plain string under
      // error.
      const { written, error } = structuredContent as { written?: Buffer; error?: string };
      return written ? JSON.parse(written.toString()) : error;
    });
    const labels = ["Dépôt n\u202f1", "Dépôt n\u202f2"];
    expect(told).toMatchObject([
      { status: "OK", columns: ["label"], cells: [{ values: labels }] },
      { status: "OK", rows: labels.map((label) => ({ label })) },
      expect.stringContaining("nothing"),
    ]);
  } finally {
    await client.close();
  }
});

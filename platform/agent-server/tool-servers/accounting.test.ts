/*
 * Tests the accounting tools from the page's requests and the agent's calls down to a scripted
 * tool server in a process of its own. All tests share one server and run in order: the first
 * needs a folder without a database, the second opens it, and those that follow use it until the
 * last but one has it refused. The final test searches the files that all the others left behind.
 */
import { readdirSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { follow, makePlaces, openServer, type TestServer } from "../testing/open-server";

const program = join(import.meta.dirname, "../testing/tool-server.mjs");
let server: TestServer;
beforeAll(async () => {
  // The API key is there to be missed: a later test checks that the tool server doesn't receive
  // it, while TOLVO_DATA_DIR must get through.
  server = await openServer(
    makePlaces({ VOR_EVOVUZ_BIN: program, ANTHROPIC_API_KEY: "key", TOLVO_DATA_DIR: "/data" }),
  );
});
afterAll(() => server.close());

/**
 * Calls a tool as a page does. The session header is sent only when a session is given, so a call
 * without one has no scope.
 */
const call = (tool: string, args: object = {}, session?: string) =>
  server.fetch(
    "/database/mcp-call",
    { tool, args },
    session ? { "x-tolvo-session-id": session } : {},
  );

test("nothing is asked of a folder whose database isn't open", async () => {
  expect(await call("query")).toEqual({
    status: 503,
    body: { error: expect.stringContaining("db_dsn missing") },
  });
  expect(await server.fetch("/database/health")).toMatchObject({ body: { healthy: false } });
});

test("a new process of the tool server knows the folder's database and each session's scope", async () => {
  const period = { mode: "period", period_id: "p1" };
  // The last test looks for a piece of this address in the files, so the two must change together.
  expect(await call("set_database", { dsn: "postgresql://a:b@c/d" })).toMatchObject({
    status: 200,
  });
  await call("set_work_context", period, "ses_1");
  // This scope is only in the session's record; the test never sends it with `set_work_context`.
  const { data: stored } = await server.client.session.create({
    metadata: { tolvo: { work_context: { kind: "period", period_id: "p2" } } },
  });
  const before = await call("query", {}, "ses_1");
  expect(before.body).toMatchObject({ scope: period, actor: "USER", folder: server.directory });
  expect(before.body.environment).toEqual(
    expect.arrayContaining(["TOLVO_WORKDIR", "TOLVO_DATA_DIR"]),
  );
  expect(before.body.environment).not.toContain("ANTHROPIC_API_KEY");

  // The call wasn't marked as read-only, so it may have changed something before the process
  // ended: the answer is 500 with an unknown result, not the 503 that invites a repeat.
  expect(await call("crash")).toMatchObject({ status: 500, body: { error: /Résultat inconnu/ } });
  const after = await call("query", {}, "ses_1");
  // The ended process took its database and scopes with it. That the new one has both shows that
  // the server told them again.
  expect(after.body).toMatchObject({ database: "postgresql://a:b@c/d", scope: period });
  expect(after.body.pid).not.toBe(before.body.pid);
  // The record's `kind` reaches the tool as `mode`.
  expect((await call("query", {}, stored.id)).body.scope).toEqual({
    mode: "period",
    period_id: "p2",
  });
  expect((await call("query")).body.scope).toBeUndefined();
});

test("a session's scope stands in its record, and the tools follow it, whoever changes it", async () => {
  const { client } = server;
  // `pinned` stands for metadata of others, which setting a scope must leave alone.
  const { data: session } = await client.session.create({ metadata: { pinned: true } });
  const sessionID = session.id;
  await call("set_work_context", { mode: "period", period_id: "p3" }, sessionID);
  const { data: chosen } = await client.session.get({ sessionID });
  expect(chosen.metadata).toMatchObject({
    pinned: true,
    tolvo: { work_context: { kind: "period", period_id: "p3" } },
  });

  const metadata = { tolvo: { work_context: { kind: "period", period_id: "p4" } } };
  // Changes the record without calling a tool; the next query must still see p4 in place of p3.
  await client.session.update({ sessionID, metadata });
  const { body } = await call("query", {}, sessionID);
  expect(body.scope).toEqual({ mode: "period", period_id: "p4" });
});

test("connecting keeps a process that answers", async () => {
  const { body } = await call("query");
  expect(await server.fetch("/mcp/vor-evovuz/connect", {})).toMatchObject({ status: 200 });
  // The same `pid` before and after shows that connecting started no new process, which would have
  // lost its memory.
  expect((await call("query")).body.pid).toBe(body.pid);
  expect(await server.client.mcp.status()).toMatchObject({
    data: { "vor-evovuz": { status: "connected" } },
  });
});

test("pages repeat a call only where nothing was executed", async () => {
  // The same crash as before, but marked as read-only: repeating it can do no harm, so it gives
  // 503.
  expect(await call("crash", { read_only: true })).toEqual({
    status: 503,
    body: { error: "transport closed" },
  });
  // The tool says `retryable`, which becomes a 503 whose text starts as a failed connection's
  // does.
  expect(await call("restarting")).toMatchObject({
    status: 503,
    body: { error: expect.stringMatching(/^could not connect: /) },
  });
  // A plain refusal is an answer: it arrives with 200, and its own status tells of the error.
  expect(await call("entity_action")).toMatchObject({
    status: 200,
    body: { status: "ERROR", error: "Il manque une raison" },
  });
  expect(await server.fetch("/database/document/d1")).toMatchObject({
    status: 200,
    body: { id: "d1" },
  });
  // The refusal's code "not_found" becomes the 404.
  expect(await server.fetch("/database/document/d2")).toEqual({
    status: 404,
    body: { error: "Document introuvable" },
  });
});

test("pages hear of changed books, and of each written view", async () => {
  // Listening starts before the calls, as earlier events aren't collected.
  const heard = await follow(server);
  await call("query");
  await call("entity_action", { context: {} });
  await call("view_write", { path: "views/tiers.mdx" });
  await heard.until(({ payload }) => payload.type === "file.watcher.updated");
  const changes = heard.events.flatMap(({ payload }) =>
    payload.type === "db.changed" ? [payload.properties] : [],
  );
  // An exact list: the query before them must not have announced a change.
  expect(changes).toEqual([
    { tool: "entity_action" },
    { tool: "view_write", path: "views/tiers.mdx" },
  ]);
  heard.stop();
});

test("a page knows the news of its own changes, unless others changed the books too", async () => {
  const heard = await follow(server);
  const change = (name?: string) =>
    server.fetch("/database/mcp-call", {
      tool: "entity_action",
      args: { context: {} },
      change: name,
    });
  // Gives an event's change names, "news" when it carries none, and an empty list for other
  // events. `flatMap` later lays names and "news" out in one row.
  const names = ({ payload }: (typeof heard.events)[number]) =>
    payload.type === "db.changed" ? (payload.properties.changes ?? "news") : [];
  for (const name of ["a", "b"]) await change(name);
  await heard.until((event) => names(event).includes("b"));
  // JSON leaves out an undefined `change`, so the second call is one that no page claims. When
  // both share one event it has no names, since a page that knew "c" would otherwise skip the
  // other's change.
  for (const name of ["c", undefined]) await change(name);
  await heard.until((event) => names(event) === "news");
  // On a busy machine the third change may have news of its own.
  const told = heard.events.flatMap(names).filter((name) => name !== "c");
  expect(told).toEqual(["a", "b", "news"]);
  heard.stop();
});

test("the agent's calls become parts that show what was done, or why it wasn't", async () => {
  // The scripted model notes its calls here, one JSON object a line; the first line is read below
  // for the tools it was offered.
  const sent = join(server.root, "calls.jsonl");
  const ended = await follow(server);
  // Three turns: a call that is refused beside one that succeeds, then a crash, then the closing
  // text.
  server.script({
    calls: sent,
    answers: [
      [{ tool: "entity_action" }, { tool: "entity_action", input: { context: {} } }],
      [{ tool: "crash" }],
      "Voilà.",
    ],
  });
  const { data: session } = await server.client.session.create();
  await server.client.session.prompt({
    sessionID: session.id,
    agent: "comptable",
    model: { providerID: "test", modelID: "scripted" },
    parts: [{ type: "text", text: "Corrige." }],
  });
  await ended.until(({ payload }) => payload.type === "session.idle");
  // What was lost on its way back may stand in the books.
  await ended.until(
    ({ payload }) => payload.type === "db.changed" && payload.properties.tool === "crash",
  );
  ended.stop();
  const { data: messages } = await server.client.session.messages({ sessionID: session.id });
  const states = messages.flatMap(({ parts }) =>
    parts.flatMap((part) => (part.type === "tool" ? [part.state] : [])),
  );
  // The array must have exactly these three states, in the order of the calls. The refusal's text
  // is its error and its suggested alternative, joined by a line break.
  expect(states).toMatchObject([
    { status: "error", error: "Il manque une raison\nDonnez-la" },
    {
      status: "completed",
      title: "Fait",
      metadata: { presentation: { label: "Fait" }, _db_mutations: [{ table: "entity" }] },
    },
    { status: "error", error: expect.stringContaining("Résultat inconnu") },
  ]);
  const { tools } = JSON.parse(readFileSync(sent, "utf8").split("\n")[0] ?? "");
  expect(tools).toContain("view_write");
  // The tools that open or check the database are for pages; the model must not see them.
  expect(tools).not.toContain("set_database");
  expect(tools).not.toContain("database_health");
});

test("a tool server of the user's own doesn't start in a folder that a link may have opened", async () => {
  // The same program under another name: its `query` tells the folder in which it was started.
  const mcp = { autre: { command: [process.execPath, program] } };
  await server.client.global.config.update({ config: { mcp, permission: "allow" } });
  server.answers([{ tool: "mcp-autre_query" }], "Voilà.");
  const { data: session } = await server.client.session.create();
  const heard = await follow(server);
  await server.client.session.prompt({
    sessionID: session.id,
    agent: "comptable",
    model: { providerID: "test", modelID: "scripted" },
    parts: [{ type: "text", text: "Cherche." }],
  });
  await heard.until(({ payload }) => payload.type === "session.idle");
  heard.stop();
  const { data: messages } = await server.client.session.messages({ sessionID: session.id });
  const outputs = messages.flatMap(({ parts }) =>
    parts.flatMap((part) =>
      part.type === "tool" && part.state.status === "completed" ? [part.state.output] : [],
    ),
  );
  // One completed call, whose process ran in the user's home and not in the session's folder.
  expect(outputs.map((output) => JSON.parse(output).folder)).toEqual([homedir()]);
});

test("a database that refuses leaves its folder without one", async () => {
  // The address set earlier still worked until here. After the refusal the folder must have none,
  // rather than go back to the former one.
  expect(await call("set_database", { dsn: "postgresql://down" })).toMatchObject({
    body: { status: "ERROR" },
  });
  expect(await server.fetch("/database/health")).toMatchObject({ body: { healthy: false } });
  expect(await call("query")).toMatchObject({ status: 503 });
});

test("the database's address, which holds a password, is written nowhere", () => {
  const files = readdirSync(server.root, { recursive: true, withFileTypes: true });
  // In latin1 each byte is one character, so the binary database files can be searched like text.
  const texts = files
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => readFileSync(join(parentPath, name), "latin1"));
  // Without this, a search that found no files would pass too.
  expect(texts.length).toBeGreaterThan(2);
  expect(texts.filter((text) => text.includes("a:b@c"))).toEqual([]);
});

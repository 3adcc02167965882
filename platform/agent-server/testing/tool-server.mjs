/*
 * A small tool server that speaks JSON-RPC over standard input and output, one message a line.
 * Each request goes by its method to `answers`, and "tools/call" goes on by name to `tools`. The
 * database, the scopes and the count of reads live in this process only: a new process knows
 * nothing until it is told again, which the tests rely on.
 */
import { createInterface } from "node:readline";

/** Plays the accounting tool server: it notes what it is told, and fails as its arguments say. */

/** @typedef {Record<string, any>} Values */

/** @type {string | undefined} */
let database;
/** @type {Values} */
const scopes = {};
let reads = 0;

/** @type {Record<string, (args: Values, session: string, actor: string, workspace: string) => Values>} */
const tools = {
  set_database({ dsn }) {
    // An address with "down" in it is refused, and also clears the database that was set before.
    database = dsn.includes("down") ? undefined : dsn;
    return database ? { status: "OK" } : refusal("La base ne répond pas");
  },
  set_work_context(args, session) {
    scopes[session] = args;
    return { status: "OK", kind: args.mode, period_id: args.period_id };
  },
  // Gives back what the process knows and how it was started, so that tests can compare two calls:
  // another `pid` means another process.
  query: (_args, session, actor, workspace) => ({
    status: "OK",
    database,
    scope: scopes[session],
    actor,
    workspace,
    environment: Object.keys(process.env),
    folder: process.cwd(),
    pid: process.pid,
  }),
  entity_action: ({ context }) =>
    context
      ? { status: "OK", presentation: { label: "Fait", _db_mutations: [{ table: "entity" }] } }
      : { ...refusal("Il manque une raison"), suggested_alternative: "Donnez-la" },
  view: () => ({ status: "OK", columns: ["reads"], rows: [{ reads: ++reads }] }),
  view_write: ({ path }) => ({ status: "OK", relative_path: path }),
  restarting: () => ({ ...refusal("La base redémarre"), retryable: true }),
  // Exits before any answer is written, so the caller can't tell whether the work was done.
  crash: () => process.exit(1),
  database_health: () => ({ status: "OK", healthy: database !== undefined }),
  database_document: ({ id }) =>
    id === "d1" ? { status: "OK", id } : { ...refusal("Document introuvable"), code: "not_found" },
};

/** @param {string} message */
function refusal(message) {
  return { status: "ERROR", error: message, message };
}

/** @type {Record<string, (params: Values) => Values>} */
const answers = {
  initialize: ({ protocolVersion }) => ({
    protocolVersion,
    capabilities: { tools: {} },
    serverInfo: { name: "fixture", version: "1" },
  }),
  ping: () => ({}),
  "tools/list": () => ({
    tools: Object.keys(tools).map((name) => ({ name, inputSchema: { type: "object" } })),
  }),
  "tools/call": ({ name, arguments: args, _meta }) => {
    // The session, actor and folder come in `_meta`, apart from the arguments. An unknown tool
    // gets a refusal as its result, not a protocol error.
    const record =
      tools[name]?.(
        args,
        _meta?.["tolvo/session"],
        _meta?.["tolvo/actor"],
        _meta?.["tolvo/folder"],
      ) ?? refusal("Outil inconnu");
    return {
      content: [{ type: "text", text: JSON.stringify(record) }],
      structuredContent: record,
      isError: record.status === "ERROR",
    };
  },
};

for await (const line of createInterface({ input: process.stdin })) {
  const { id, method, params } = JSON.parse(line);
  // A message without an id is a notification, to which JSON-RPC allows no answer.
  if (id === undefined) continue;
  const result = answers[method]?.(params);
  process.stdout.write(`${JSON.stringify({ jsonrpc: "2.0", id, result })}\n`);
}

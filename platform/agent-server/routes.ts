/*
 * Maps HTTP requests to the operations and accounting tools of the server. `createHandler` builds
 * a table of method, path and function once, and the handler it returns runs the first entry that
 * matches. Operations are looked up by the name in the path, while the database pages get their
 * data from tool calls, cut down to the fields they need. Refusals are thrown as `RequestError`,
 * which carries the status.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { z } from "zod";
import { isRecord } from "../unknown";
import type { Answer, Handler } from "./http/listener";
import { readBody, readDirectory } from "./http/request";
import { type Operation, Page } from "./operation";
import { connectToolServer, createOperations, folder } from "./operations";
import { RequestError } from "./request-error";
import type { Services } from "./services";
import { answerPage, answerRoute } from "./tool-servers/page-calls";
import { version } from "./version";

interface RouteRequest {
  /**
   * Already passed through `projects.folder`; the key is left out when the request names no
   * directory.
   */
  readonly directory?: string;
  readonly sessionID: string | undefined;
  /** Of the path, decoded. */
  readonly name: string;
  /**
   * When a key is repeated, the last value stays. The rows route puts the table of the path over a
   * `table` given here.
   */
  readonly query: Record<string, string>;
  readonly response: ServerResponse;
  /**
   * A function, so that the body is read only by the routes that ask for it.
   */
  body(): Promise<Record<string, unknown>>;
}

/**
 * The first group of the path becomes `name`. A route that returns undefined has taken over the
 * response itself, as the event stream does.
 */
type Route = readonly [
  method: "GET" | "POST",
  path: RegExp,
  run: (request: RouteRequest) => Promise<Answer | undefined> | Answer | undefined,
];

/**
 * Other keys are dropped, so a body cannot replace the directory or session when the parsed call
 * is spread over them.
 */
const toolCall = z.object({
  tool: z.string(),
  args: z.record(z.string(), z.unknown()).default({}),
  change: z.string().optional(),
});

export function createHandler(services: Services): Handler {
  const { accounting, events, projects } = services;
  // The name comes from the address. In a Map, `constructor` is simply not found, whereas a plain
  // object would return an inherited member.
  const operations = new Map<string, Operation>(Object.entries(createOperations(services)));

  /** Answered by a tool that only the server calls. */
  const hidden = (request: RouteRequest, tool: string, args: Record<string, unknown> = {}) =>
    answerRoute(accounting, {
      directory: folder(request),
      sessionID: request.sessionID,
      tool,
      args,
    });

  // Paths are anchored at both ends, so `/database/tables` does not catch
  // `/database/tables/x/rows`.
  const routes: readonly Route[] = [
    ["GET", /^\/global\/health$/, () => ({ body: { healthy: true, version } })],
    [
      "GET",
      /^\/global\/event$/,
      ({ response }) => {
        events.open(response);
        return undefined;
      },
    ],
    [
      "POST",
      /^\/api\/([\w.]+)$/,
      async ({ name, directory, body }) => {
        const operation = operations.get(name);
        if (!operation)
          throw new RequestError("NotFoundError", `«\u00a0${name}\u00a0» n’existe pas.`);
        const args = await body();
        const answer = await operation({ args, ...(directory !== undefined && { directory }) });
        // A page is split: its items become the body, and the cursor, if there is one, goes into a
        // header. The last page thus has no `x-next-cursor`.
        if (!(answer instanceof Page)) return { body: answer };
        const { body: items, next } = answer;
        return { body: items, ...(next !== undefined && { headers: { "x-next-cursor": next } }) };
      },
    ],
    [
      "POST",
      /^\/mcp\/([^/]+)\/connect$/,
      async (request) => {
        await connectToolServer(services, folder(request), request.name);
        return { body: null };
      },
    ],
    [
      "POST",
      /^\/database\/mcp-call$/,
      async (request) => {
        const call = toolCall.safeParse(await request.body());
        if (!call.success) throw new RequestError("BadRequestError", "Cet appel est incomplet.");
        const { sessionID } = request;
        return answerPage(accounting, { directory: folder(request), sessionID, ...call.data });
      },
    ],
    [
      "GET",
      /^\/database\/health$/,
      async (request) => {
        const { body } = await hidden(request, "database_health");
        // Only a literal true counts as healthy; a body that is no record gives false.
        const { healthy, error } = isRecord(body) ? body : {};
        return { body: { healthy: healthy === true, ...(error !== undefined && { error }) } };
      },
    ],
    [
      "GET",
      /^\/database\/tables$/,
      async (request) => picked(await hidden(request, "database_tables"), ({ tables }) => tables),
    ],
    [
      "GET",
      /^\/database\/tables\/([^/]+)\/rows$/,
      async (request) =>
        picked(
          await hidden(request, "database_table_rows", { ...request.query, table: request.name }),
          ({ columns, rows, total }) => ({ columns, rows, total }),
        ),
    ],
    [
      "GET",
      /^\/database\/document\/([^/]+)$/,
      (request) => hidden(request, "database_document", { id: request.name }),
    ],
  ];

  return async (request, url, response) => {
    for (const [method, path, run] of routes) {
      // A known path with another method matches nothing and ends in the 404 below.
      const match = request.method === method && path.exec(url.pathname);
      if (!match) continue;
      const received = readDirectory(request);
      return run({
        ...(received !== undefined && { directory: projects.folder(received) }),
        sessionID: sessionHeader(request),
        name: decodeName(match[1] ?? ""),
        query: Object.fromEntries(url.searchParams),
        response,
        body: () => readBody(request),
      });
    }
    throw new RequestError("NotFoundError", "Cette adresse n’existe pas.");
  };
}

/**
 * Only a record with status 200 is cut down. Everything else passes unchanged, so the page still
 * sees the tool's own error and status.
 */
function picked(answer: Answer, pick: (record: Record<string, unknown>) => unknown): Answer {
  const { status, body } = answer;
  return status === 200 && isRecord(body) ? { body: pick(body) } : answer;
}

/**
 * An empty header counts as none.
 */
function sessionHeader(request: IncomingMessage): string | undefined {
  const value = request.headers["x-tolvo-session-id"];
  return typeof value === "string" && value !== "" ? value : undefined;
}

/**
 * Decoding comes after the match, so `a%2Fb` is one segment for the route and reaches it as `a/b`.
 * A broken escape such as `%ZZ` makes `decodeURIComponent` throw, which becomes a 400.
 */
function decodeName(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    throw new RequestError("BadRequestError", "Cette adresse est mal écrite.");
  }
}

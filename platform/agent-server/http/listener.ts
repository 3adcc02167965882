/*
 * Opens the HTTP server and takes each request through the caller check, the cross-origin headers,
 * the password check and then the given handler. Whatever one of these throws becomes a JSON
 * refusal with a fitting status, unless a response has already begun. The returned object tells
 * the port in use and closes the server.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { Log } from "../log";
import { asRequestError, RequestError } from "../request-error";
import {
  type AccessRules,
  checkCaller,
  checkPassword,
  crossOriginHeaders,
  preflightHeaders,
} from "./access";

export interface Answer {
  readonly status?: number;
  readonly headers?: Record<string, string>;
  /** Any value, or the bytes of one that is written already. */
  readonly body: unknown;
}

/** Gives an answer, or nothing when it writes the response itself. */
export type Handler = (
  request: IncomingMessage,
  url: URL,
  response: ServerResponse,
) => Promise<Answer | undefined>;

interface HttpListener {
  readonly port: number;
  /** Takes no new requests, and closes what is still open after a while. */
  close(): Promise<void>;
}

/**
 * Milliseconds that running requests get to finish after `close` is called.
 */
const lastWords = 1000;

export async function listenHttp(
  { port, ...rules }: AccessRules & { port: number },
  handler: Handler,
  log: Log,
): Promise<HttpListener> {
  const server = createServer((request, response) => {
    void respond(request, response);
  });
  // Longer than pages keep an idle connection, which they would otherwise find closed now and then.
  server.keepAliveTimeout = 10 * 60_000;

  async function respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      checkCaller(request, rules);
      // Set before the password check and the handler, so that their refusals carry them as well;
      // `writeHead` merges them in.
      for (const [name, value] of Object.entries(crossOriginHeaders(request, rules))) {
        response.setHeader(name, value);
      }
      // Browsers send no credentials with a preflight, so it must be answered before the password
      // is checked.
      if (request.method === "OPTIONS") {
        response.writeHead(204, preflightHeaders(request)).end();
        return;
      }
      checkPassword(request, rules);
      const answer = await handler(request, new URL(`http://server${request.url}`), response);
      if (answer) send(response, answer);
    } catch (error) {
      // The handler had begun to write: a second head would throw, so the connection is cut
      // instead.
      if (response.headersSent || response.destroyed) {
        response.destroy();
        return;
      }
      send(response, refusal(error, request.url ?? ""));
    }
  }

  function refusal(error: unknown, path: string): Answer {
    // A `RequestError` is an expected refusal and stays out of the log.
    if (!(error instanceof RequestError)) log.failure(`request ${path.slice(0, 60)}`, error);
    const known =
      asRequestError(error) ??
      new RequestError("UnknownError", "Le serveur a rencontré une erreur inattendue.");
    // Paths under `/database/` and `/mcp/` get `{ error: message }` instead of the usual error
    // body.
    const isPlain = /^\/(database|mcp)\//.test(path);
    return { status: known.status, body: isPlain ? { error: known.message } : known.body };
  }

  await new Promise<void>((resolve, reject) => {
    // Until the server listens, an error means that the start failed, and it rejects the promise.
    server.once("error", (error: NodeJS.ErrnoException) => {
      const taken = error.code === "EADDRINUSE";
      reject(
        new Error(
          taken ? `Le port ${port} est déjà utilisé.` : `Le port ${port} ne peut pas être ouvert.`,
          { cause: error },
        ),
      );
    });
    server.listen(port, rules.hostname, resolve);
  });
  server.on("error", (error) => log.failure("listener", error));

  // With port 0 the system picks a free one, which only the address tells.
  const address = server.address();
  return {
    port: typeof address === "object" && address ? address.port : port,
    close: () =>
      new Promise((resolve) => {
        const timer = setTimeout(() => server.closeAllConnections(), lastWords);
        server.close(() => {
          clearTimeout(timer);
          resolve();
        });
        server.closeIdleConnections();
      }),
  };
}

function send(response: ServerResponse, { status = 200, headers, body }: Answer): void {
  // An undefined body is sent as `null`, because `JSON.stringify` would give no text for it.
  const bytes = Buffer.isBuffer(body) ? body : Buffer.from(JSON.stringify(body ?? null));
  response
    .writeHead(status, {
      "Content-Type": "application/json; charset=utf-8",
      ...headers,
      "Content-Length": bytes.length,
    })
    .end(bytes);
}

/*
 * Runs the real data layer for a test over a `fetch` that is made here. Each request is noted in
 * `requests` first, then its reply is looked up by name in `replies` at that moment, so a test may
 * change a reply between two calls. The Solid root that owns the database is disposed at the end
 * of the test, or earlier by `close`.
 */
import { createRoot } from "solid-js";
import { onTestFinished, vi } from "vitest";
import { createDatabase, type Database } from "../database";

interface Request {
  /** Tool of a call, else the address after "/database/". */
  readonly name: string;
  readonly args: Readonly<Record<string, unknown>>;
  readonly session?: string;
  /** Under which the page follows the change up. */
  readonly change?: string;
}

type Reply = object | ((request: Request) => object | Promise<object>);

/** Answers of another status than 200. */
export const refused = (status: number, body: unknown = "") =>
  new Response(typeof body === "string" ? body : JSON.stringify(body), { status });

const reading = (body: string) =>
  JSON.parse(body) as Pick<Request, "args" | "change"> & { tool: string };

/** The data layer of a page, over a server that answers as told, by tool or address. */
export function openDatabase(
  replies: Readonly<Record<string, Reply>>,
  directory = "/books/552100554",
  dbReady = true,
): { database: Database; requests: Request[]; reconnected: () => number; close: () => void } {
  const requests: Request[] = [];
  const reconnectMCP = vi.fn(async () => {});

  async function fetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const { pathname, searchParams } = new URL(String(input));
    // A text body marks a tool call, and its JSON gives name and arguments; without one, both come
    // from the address: "/database/x?a=1" becomes the name "x" with `{ a: "1" }`.
    const call = typeof init?.body === "string" ? reading(init.body) : undefined;
    const session = new Headers(init?.headers).get("x-tolvo-session-id");
    const request = {
      name: call?.tool ?? pathname.replace("/database/", ""),
      args: call?.args ?? Object.fromEntries(searchParams),
      ...(session && { session }),
      ...(call?.change && { change: call.change }),
    };
    requests.push(request);
    // A name without a reply is answered OK, so a test lists only what matters to it.
    const reply = replies[request.name] ?? { status: "OK" };
    const answer = await (typeof reply === "function" ? reply(request) : reply);
    // A body can be read only once, so a prepared Response is cloned for each request that it
    // answers.
    return answer instanceof Response ? answer.clone() : Response.json(answer);
  }

  const { database, close } = createRoot((dispose) => ({
    database: createDatabase({
      fetch,
      platform: { dbReady: () => dbReady, reconnectMCP },
      sdk: { directory, url: "http://server" },
    }),
    close: dispose,
  }));
  onTestFinished(close);
  return { database, requests, reconnected: () => reconnectMCP.mock.calls.length, close };
}

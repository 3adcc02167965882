/*
 * Starts a real server for a test, with folders and environment of its own, and gives the test a
 * client, direct requests and the stream of events. `makePlaces` creates everything under one
 * temporary root, `openServer` listens there, and `follow` collects events from the moment it is
 * called. The model's answers come from a script file that a test rewrites before it prompts.
 * `close` stops the server first and then removes the root.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createFerrolinClient } from "../client";
import type { ServerEvent } from "../client/records";
import { listen } from "../server";

export const pageOrigin = "fe://renderer";

/** Homes, configuration and a working folder for one test. */
export function makePlaces(env: Record<string, string> = {}) {
  // The temporary folder may itself be a link, as on macOS; the resolved path is the one a process
  // reports as its working folder.
  const root = realpathSync(mkdtempSync(join(tmpdir(), "agent-server-")));
  const directory = join(root, "société");
  mkdirSync(directory);
  const script = join(root, "answers.json");
  mkdirSync(join(root, "shipped/agents"), { recursive: true });
  writeFileSync(
    join(root, "shipped/agents/comptable.md"),
    "---\nmode: primary\n---\nTu comptes.\n",
  );
  // Only PATH comes from the real environment, so a developer's own keys and homes don't reach the
  // server. The given `env` comes last and wins.
  const variables: Record<string, string> = {
    PATH: process.env.PATH ?? "",
    XDG_DATA_HOME: join(root, "data"),
    XDG_CONFIG_HOME: join(root, "config"),
    XDG_STATE_HOME: join(root, "state"),
    FERROLIN_CONFIG_DIR: join(root, "shipped"),
    FERROLIN_TEST_PROVIDER: script,
    ...env,
  };
  return {
    root,
    directory,
    env: variables,
    /** What the model will answer. */
    answers: (...answers: unknown[]) => writeFileSync(script, JSON.stringify({ answers })),
    script: (content: Record<string, unknown>) => writeFileSync(script, JSON.stringify(content)),
    remove: () => rmSync(root, { recursive: true }),
  };
}

type TestPlaces = ReturnType<typeof makePlaces>;

/** The server on a free port, and a client as a page has it. */
export async function openServer(places: TestPlaces = makePlaces()) {
  const password = "clé";
  const server = await listen(
    { port: 0, hostname: "127.0.0.1", password, cors: [pageOrigin] },
    places.env,
  );
  const baseUrl = `http://127.0.0.1:${server.port}`;
  const headers = { Authorization: `Basic ${btoa(`ferrolin:${password}`)}` };
  const { directory } = places;
  return {
    ...places,
    baseUrl,
    headers,
    client: createFerrolinClient({ baseUrl, headers, directory, throwOnError: true }),
    /** A direct route, as pages call it. */
    async fetch(path: string, body?: unknown, more: Record<string, string> = {}) {
      // Any body but undefined makes this a POST, so `{}` posts and a missing body gets.
      const response = await fetch(new URL(path, baseUrl), {
        headers: { ...headers, "x-ferrolin-directory": directory, ...more },
        ...(body !== undefined && { method: "POST", body: JSON.stringify(body) }),
      });
      return { status: response.status, body: await response.json() };
    },
    async close() {
      await server.stop();
      places.remove();
    },
  };
}

export type TestServer = Awaited<ReturnType<typeof openServer>>;

/** All events from now on, and the next one of a type. */
export async function follow({ client }: Pick<TestServer, "client">) {
  const stop = new AbortController();
  const { stream } = await client.global.event({ signal: stop.signal });
  const events: ServerEvent[] = [];
  let wake = () => {};
  void (async () => {
    for await (const event of stream) {
      events.push(event);
      wake();
    }
  })();
  return {
    events,
    types: () => events.map(({ payload }) => payload.type),
    async until(matches: (event: ServerEvent) => boolean): Promise<ServerEvent> {
      // Events that came before the call count too. Each round looks only at new ones: after three
      // without a match, the next search starts at index 3. Nothing is awaited between the search
      // and setting `wake`, so no event slips through. There is one `wake` for all, so waits must
      // follow one another.
      for (let next = 0; ; ) {
        const found = events.slice(next).find(matches);
        if (found) return found;
        next = events.length;
        await new Promise<void>((resolve) => {
          wake = resolve;
        });
      }
    },
    stop: () => stop.abort(),
  };
}

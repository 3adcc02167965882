import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** The browser itself, or one of the pages attached to it. */
export interface Session {
  send<Name extends keyof Commands>(
    method: Name,
    params?: Commands[Name]["paramsType"][0],
  ): Promise<Commands[Name]["returnType"]>;
  on<Name extends keyof Events>(event: Name, listener: (payload: Events[Name][0]) => void): void;
}

/** The browser has ended, and the application is ending with it. */
export class BrowserGone extends Error {}

export interface Connection extends Session {
  session(id: string): Session;
  /** Drops the listeners of a page that is gone and fails its open calls. */
  release(id: string): void;
}

interface Call {
  sessionId: string;
  resolve(value: never): void;
  reject(error: Error): void;
}

interface Incoming {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

const BROWSER = "";

/** Speaks the debugging protocol over the browser's two pipes: JSON texts, each ended by a NUL. */
export function connect(toBrowser: Writable, fromBrowser: Readable): Connection {
  const calls = new Map<number, Call>();
  const listeners = new Map<string, Map<string, ((payload: never) => void)[]>>();
  let lastId = 0;
  let open = true;

  const gone = () => new BrowserGone("The browser has ended.");
  const end = () => {
    open = false;
    for (const call of calls.values()) call.reject(gone());
    calls.clear();
  };

  const session = (sessionId: string): Session => ({
    send: (method, params) =>
      new Promise((resolve, reject) => {
        if (!open) {
          reject(gone());
          return;
        }
        lastId += 1;
        calls.set(lastId, { sessionId, resolve, reject });
        const address = sessionId === BROWSER ? {} : { sessionId };
        toBrowser.write(`${JSON.stringify({ id: lastId, method, params, ...address })}\0`);
      }),
    on(event, listener) {
      const events = listeners.get(sessionId) ?? new Map();
      listeners.set(sessionId, events);
      events.set(event, [...(events.get(event) ?? []), listener]);
    },
  });

  const take = (message: Incoming) => {
    if (message.id !== undefined) {
      const call = calls.get(message.id);
      calls.delete(message.id);
      if (message.error) call?.reject(new Error(message.error.message));
      else call?.resolve(message.result as never);
      return;
    }
    const events = listeners.get(message.sessionId ?? BROWSER);
    for (const listener of events?.get(message.method ?? "") ?? []) {
      listener(message.params as never);
    }
  };

  let rest: Buffer[] = [];
  fromBrowser.on("data", (chunk: Buffer) => {
    let start = 0;
    for (let stop = chunk.indexOf(0); stop >= 0; stop = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...rest, chunk.subarray(start, stop)]).toString("utf8");
      rest = [];
      start = stop + 1;
      take(JSON.parse(text) as Incoming);
    }
    if (start < chunk.length) rest.push(chunk.subarray(start));
  });
  fromBrowser.on("close", end);
  fromBrowser.on("error", end);
  // A write that fails because the browser just ended shows itself in the other pipe's end.
  toBrowser.on("error", () => {});

  return {
    ...session(BROWSER),
    session,
    release(sessionId) {
      listeners.delete(sessionId);
      for (const [id, call] of calls) {
        if (call.sessionId !== sessionId) continue;
        calls.delete(id);
        call.reject(new Error("The browser window is gone."));
      }
    },
  };
}

import { batch, getOwner, onCleanup } from "solid-js";
import type { FerrolinClient } from "../../../platform/agent-server/client";
import { pause } from "../../foundation/pause";
import { pathKey } from "../../foundation/storage/keys";
import { createEventQueue, type DeliveredEvent } from "./event-queue";

const FLUSH_FRAME_MS = 16;
/** Text that streams in is drawn anew each time: every second frame is fluent enough. */
const FLUSH_TEXT_MS = 2 * FLUSH_FRAME_MS;
const STREAM_YIELD_MS = 8;
const RECONNECT_DELAY_MS = 250;
const HEARTBEAT_TIMEOUT_MS = 15_000;

type Payload = DeliveredEvent["payload"];

export interface ServerEvents {
  on(directory: string, handler: (payload: Payload) => void): () => void;
  listen(handler: (event: { name: string; details: Payload }) => void): () => void;
  start(): Promise<void>;
  /** Whether listeners hear the server at present. */
  isOpen(): boolean;
}

interface EventReaderOptions {
  readonly url: string;
  /** Whose transport reads the stream, for the log. */
  readonly transport: "platform" | "webview";
  /** Makes the client of the stream; the signal ends all its requests. */
  readonly connect: (signal: AbortSignal) => Pick<FerrolinClient, "global">;
}

/** Follows one server's events: in order, at most once a frame, over any number of lost connections. */
export function createEventReader(options: EventReaderOptions): ServerEvents {
  const lifetime = new AbortController();
  const client = options.connect(lifetime.signal);
  const queue = createEventQueue();
  /** The server names a folder as the first call for it did, with a slash at its end or without. */
  const byDirectory = new Map<string, Set<(payload: Payload) => void>>();
  const everything = new Set<(event: { name: string; details: Payload }) => void>();

  let wanted = false;
  let generation = 0;
  let running: Promise<void> | undefined;
  let attempt: AbortController | undefined;
  let heartbeat: ReturnType<typeof setTimeout> | undefined;
  let flushTimer: ReturnType<typeof setTimeout> | undefined;
  let flushDue = Number.POSITIVE_INFINITY;
  let lastFlush = 0;
  let lastItem = 0;
  let errorLogged = false;
  let isOpen = false;

  function flush() {
    clearTimeout(flushTimer);
    flushDue = Number.POSITIVE_INFINITY;
    if (queue.size === 0) return;
    lastFlush = Date.now();
    const events = queue.take();
    batch(() => {
      for (const { directory, payload } of events) {
        if (payload.type === "server.connected") isOpen = true;
        for (const handler of byDirectory.get(pathKey(directory)) ?? []) handler(payload);
        for (const handler of everything) handler({ name: directory, details: payload });
      }
    });
  }

  function scheduleFlush({ type }: Payload) {
    const due = lastFlush + (type === "message.part.delta" ? FLUSH_TEXT_MS : FLUSH_FRAME_MS);
    if (due >= flushDue) return;
    clearTimeout(flushTimer);
    flushDue = due;
    flushTimer = setTimeout(flush, Math.max(0, due - Date.now()));
  }

  /** Silence means a connection that died without telling: open another. */
  function watchSilence(opened: AbortController) {
    const silence = Date.now() - lastItem;
    if (silence >= HEARTBEAT_TIMEOUT_MS) opened.abort();
    else heartbeat = setTimeout(() => watchSilence(opened), HEARTBEAT_TIMEOUT_MS - silence);
  }

  function report(line: string, error: unknown, current: AbortController) {
    const closed =
      current.signal.aborted || (error instanceof Error && error.name === "AbortError");
    if (closed || errorLogged) return;
    errorLogged = true;
    const { url, transport } = options;
    console.error(`[global-sdk] event stream ${line}`, { url, fetch: transport, error });
  }

  async function readStream(current: AbortController) {
    const { stream } = await client.global.event({
      signal: current.signal,
      onSseError: (error) => report("error", error, current),
    });
    let yielded = Date.now();
    lastItem = yielded;
    for await (const { directory = "global", payload } of stream) {
      lastItem = Date.now();
      errorLogged = false;
      if (payload.type !== "sync") {
        queue.add({ directory, payload });
        scheduleFlush(payload);
      }
      if (lastItem - yielded >= STREAM_YIELD_MS) {
        await pause(0);
        yielded = Date.now();
      }
    }
  }

  async function loop(own: number, previous?: Promise<void>) {
    await previous;
    const current = () => wanted && own === generation && !lifetime.signal.aborted;
    while (current()) {
      const opened = new AbortController();
      attempt = opened;
      lastItem = Date.now();
      watchSilence(opened);
      await readStream(opened).catch((error: unknown) => report("failed", error, opened));
      clearTimeout(heartbeat);
      flush();
      isOpen = false;
      if (attempt === opened) attempt = undefined;
      if (current()) await pause(RECONNECT_DELAY_MS);
    }
  }

  function start(): Promise<void> {
    if (wanted && running) return running;
    wanted = true;
    running = loop(++generation, running);
    return running;
  }

  function stop() {
    wanted = false;
    generation++;
    attempt?.abort();
    clearTimeout(heartbeat);
  }

  const onVisible = () => {
    const silent = Date.now() - lastItem >= HEARTBEAT_TIMEOUT_MS;
    if (document.visibilityState === "visible" && wanted && silent) attempt?.abort();
  };
  const onPageShow = (event: PageTransitionEvent) => {
    if (event.persisted) void start();
  };
  document.addEventListener("visibilitychange", onVisible);
  window.addEventListener("pagehide", stop);
  window.addEventListener("pageshow", onPageShow);

  if (getOwner()) {
    onCleanup(() => {
      document.removeEventListener("visibilitychange", onVisible);
      window.removeEventListener("pagehide", stop);
      window.removeEventListener("pageshow", onPageShow);
      stop();
      lifetime.abort();
      flush();
    });
  }

  return {
    on(directory, handler) {
      const key = pathKey(directory);
      const handlers = byDirectory.get(key) ?? new Set();
      byDirectory.set(key, handlers.add(handler));
      return () => {
        handlers.delete(handler);
        if (handlers.size === 0) byDirectory.delete(key);
      };
    },
    listen(handler) {
      everything.add(handler);
      return () => everything.delete(handler);
    },
    start,
    isOpen: () => isOpen,
  };
}

/*
 * Keeps a server's event stream open for as long as it is wanted and passes its items to the event
 * delivery. A loop opens a stream, reads it until it ends or fails, flushes what waits and tries
 * again after a pause. A timer aborts a stream that has gone silent, while hiding the page stops
 * the loop and a restored page starts it again. Starting and stopping raise a generation number,
 * by which an outdated loop knows to end.
 */
import { getOwner, onCleanup } from "solid-js";
import type { FerrolinClient } from "../../../platform/agent-server/client";
import { pause } from "../../foundation/pause";
import { createEventDelivery, type EventListeners } from "./event-delivery";

const STREAM_YIELD_MS = 8;
const RECONNECT_DELAY_MS = 250;
const HEARTBEAT_TIMEOUT_MS = 15_000;

export interface ServerEvents extends EventListeners {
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

/** Follows one server's events over any number of lost connections. */
export function createEventReader(options: EventReaderOptions): ServerEvents {
  // Ends the client for good, while the controller of an attempt ends just one connection and
  // leaves the loop free to open the next.
  const lifetime = new AbortController();
  const client = options.connect(lifetime.signal);
  const { listeners, add, flush } = createEventDelivery();

  let wanted = false;
  let generation = 0;
  let running: Promise<void> | undefined;
  let attempt: AbortController | undefined;
  let heartbeat: ReturnType<typeof setTimeout> | undefined;
  let lastItem = 0;
  // Limits the log to one line for each outage; the next item that arrives clears it.
  let errorLogged = false;
  let isOpen = false;

  // Before all others, who may ask for it when they hear the same.
  listeners.on("global", ({ type }) => {
    if (type === "server.connected") isOpen = true;
  });

  /** Silence means a connection that died without telling: open another. */
  function watchSilence(opened: AbortController) {
    // Items only note their time instead of resetting the timer. If the last one came 10 s after
    // opening, the check at 15 s finds 5 s of silence and waits 10 s more.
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
      // Sync items still count as a sign of life above, but listeners don't get them.
      if (payload.type !== "sync") add({ directory, payload });
      if (lastItem - yielded >= STREAM_YIELD_MS) {
        // Items that are already buffered follow one another without letting timers run, the one
        // that delivers them included, so a long burst has to pause.
        await pause(0);
        yielded = Date.now();
      }
    }
  }

  async function loop(own: number, previous?: Promise<void>) {
    // The earlier loop must finish first, or its closing steps would mark the new connection as
    // not open.
    await previous;
    const current = () => wanted && own === generation && !lifetime.signal.aborted;
    while (current()) {
      const opened = new AbortController();
      attempt = opened;
      // Without a fresh time, the silence of the lost connection would count against the new one
      // and abort it at once.
      lastItem = Date.now();
      watchSilence(opened);
      await readStream(opened).catch((error: unknown) => report("failed", error, opened));
      clearTimeout(heartbeat);
      // Has to come before the flag is cleared: a waiting "server.connected" delivered afterwards
      // would mark a dead connection as open.
      flush();
      isOpen = false;
      if (attempt === opened) attempt = undefined;
      if (current()) await pause(RECONNECT_DELAY_MS);
    }
  }

  function start(): Promise<void> {
    if (wanted && running) return running;
    wanted = true;
    // After a stop this may still be the old loop, so it is handed on for the new one to wait for.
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
    // Browsers may hold back timers in hidden pages, so silence is measured again when the page is
    // seen. Aborting is enough, as the loop then reconnects.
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
      // Delivers what still waits for its frame, as no later item will.
      flush();
    });
  }

  return {
    ...listeners,
    start,
    isOpen: () => isOpen,
  };
}

import { batch } from "solid-js";
import { pathKey } from "../../foundation/storage/keys";
import { createEventQueue, type DeliveredEvent } from "./event-queue";

const FLUSH_FRAME_MS = 16;
/** Text that streams in is drawn anew each time: every second frame is fluent enough. */
const FLUSH_TEXT_MS = 2 * FLUSH_FRAME_MS;

type Payload = DeliveredEvent["payload"];

export interface EventListeners {
  on(directory: string, handler: (payload: Payload) => void): () => void;
  listen(handler: (event: { name: string; details: Payload }) => void): () => void;
}

/** Hands events to their listeners: in order, at most once a frame. */
export function createEventDelivery() {
  const queue = createEventQueue();
  /** The server names a folder as the first call for it did, with a slash at its end or without. */
  const byDirectory = new Map<string, Set<(payload: Payload) => void>>();
  const everything = new Set<(event: { name: string; details: Payload }) => void>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Not by the time of day: a clock that is put back would hold up all news for as long.
  let due = Number.POSITIVE_INFINITY;
  let lastFlush = 0;

  function flush() {
    clearTimeout(timer);
    due = Number.POSITIVE_INFINITY;
    if (queue.size === 0) return;
    lastFlush = performance.now();
    const events = queue.take();
    batch(() => {
      for (const { directory, payload } of events) {
        for (const handler of byDirectory.get(pathKey(directory)) ?? []) handler(payload);
        for (const handler of everything) handler({ name: directory, details: payload });
      }
    });
  }

  const listeners: EventListeners = {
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
  };

  return {
    listeners,
    flush,
    add(event: DeliveredEvent) {
      queue.add(event);
      const isText = event.payload.type === "message.part.delta";
      const next = lastFlush + (isText ? FLUSH_TEXT_MS : FLUSH_FRAME_MS);
      if (next >= due) return;
      clearTimeout(timer);
      due = next;
      timer = setTimeout(flush, Math.max(0, due - performance.now()));
    },
  };
}

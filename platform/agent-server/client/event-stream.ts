/*
 * Asks the server for its event stream and turns the bytes into an async sequence of parsed
 * events. `openEventStream` joins both abort signals and rejects if the request fails or is
 * refused; from then on `items` reads as the caller iterates, and a break goes to `onSseError`
 * instead of being thrown.
 */
import type { ServerEvent } from "./records";

/** Where the server is, and how it is asked. */
export interface ServerAccess {
  baseUrl: string;
  headers?: Record<string, string>;
  fetch?: typeof fetch;
  signal?: AbortSignal;
}

export interface EventStreamOptions {
  signal?: AbortSignal;
  /** Told when an open stream breaks; the sequence ends then. */
  onSseError?(error: unknown): void;
}

export async function openEventStream(
  options: ServerAccess,
  { signal: own, onSseError }: EventStreamOptions = {},
): Promise<{ stream: AsyncIterable<ServerEvent> }> {
  // AbortSignal.any accepts no undefined; given an empty list, it makes a signal that never
  // aborts.
  const signals = [options.signal, own].filter((signal) => signal !== undefined);
  const signal = AbortSignal.any(signals);
  const response = await open(options, signal);
  if (!response.ok || !response.body) {
    throw new Error(`Le serveur a refusé le flux d’événements (${response.status}).`);
  }
  return { stream: items(response.body, signal, onSseError) };
}

async function open(options: ServerAccess, signal: AbortSignal): Promise<Response> {
  const request = (base: URL) =>
    (options.fetch ?? fetch)(new URL("/global/event", base), {
      headers: { ...options.headers, accept: "text/event-stream" },
      cache: "no-store",
      signal,
    });
  const base = new URL(options.baseUrl);
  const alone = hostOfItsOwn(base);
  if (!alone) return request(base);
  try {
    return await request(alone);
  } catch (error) {
    // An abort rejects the first request too, and must not start a second one.
    if (signal.aborted) throw error;
    return request(base);
  }
}

/**
 * A web view opens six connections to one host at most, and streams never end: under a name of its
 * own, each leaves the others to the ordinary requests.
 */
function hostOfItsOwn(base: URL): URL | undefined {
  const isLoopback = ["127.0.0.1", "localhost", "[::1]"].includes(base.hostname);
  if (!("document" in globalThis) || !isLoopback) return undefined;
  const url = new URL(base);
  url.hostname = `ev-${Math.random().toString(36).slice(2)}.localhost`;
  return url;
}

async function* items(
  body: ReadableStream<Uint8Array>,
  signal: AbortSignal,
  onSseError: EventStreamOptions["onSseError"],
): AsyncGenerator<ServerEvent> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let rest = "";
  try {
    while (true) {
      const { done, value } = await reader.read();
      if (done) return;
      // `stream: true` keeps back a character whose bytes are split between two chunks.
      const text = decoder.decode(value, { stream: true });
      if (!text.includes("\n")) {
        rest += text;
        continue;
      }
      const lines = (rest + text).split("\n");
      // The last piece has no line end yet: `data:1\nda` yields one line and keeps `da` for the
      // next chunk.
      rest = lines.pop() ?? "";
      for (const line of lines) {
        // Each data line must be whole JSON; other lines are skipped.
        if (line.startsWith("data:")) yield JSON.parse(line.slice(5));
      }
    }
  } catch (error) {
    if (!signal.aborted) onSseError?.(error);
  } finally {
    // Also runs when the caller leaves its loop early, which ends the download.
    await reader.cancel().catch(() => {});
  }
}

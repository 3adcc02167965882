import type { ServerResponse } from "node:http";
import type { ServerEvent } from "./client/records";

/** Pages drop a stream that was silent for 15 s. */
const heartbeatEvery = 5_000;
/** Streamed text waits a moment for more: pages draw it once a frame. */
const textGatheredFor = 15;
/** What may wait for a reader that takes nothing any more. */
const patience = 16 * 1024 * 1024;

/** Sends every event to every open stream, in the order of publishing. */
export class EventHub {
  private readonly streams = new Set<ServerResponse>();
  private waiting = "";
  private soon: NodeJS.Immediate | undefined;
  private later: NodeJS.Timeout | undefined;
  private readonly heartbeat = setInterval(
    () => this.publish({ payload: { type: "sync", properties: {} } }),
    heartbeatEvery,
  ).unref();

  readonly publish = (event: ServerEvent): void => {
    if (this.streams.size === 0) return;
    if (event.payload.type !== "message.part.delta") this.soon ??= setImmediate(() => this.send());
    else if (!this.soon) this.later ??= setTimeout(() => this.send(), textGatheredFor);
    this.waiting += line(event);
  };

  open(response: ServerResponse): void {
    // What happened before isn't for the new stream: its page loads everything first.
    this.send();
    response.writeHead(200, { "Content-Type": "text/event-stream", "Cache-Control": "no-store" });
    response.write(line({ payload: { type: "server.connected", properties: {} } }));
    this.streams.add(response);
    response.on("close", () => this.streams.delete(response));
    response.on("error", () => this.streams.delete(response));
  }

  close(): void {
    clearInterval(this.heartbeat);
    this.send();
    for (const stream of this.streams) stream.end();
    this.streams.clear();
  }

  private send(): void {
    clearImmediate(this.soon);
    clearTimeout(this.later);
    this.soon = undefined;
    this.later = undefined;
    if (this.waiting === "") return;
    const bytes = Buffer.from(this.waiting);
    this.waiting = "";
    for (const stream of this.streams) {
      stream.write(bytes);
      if (stream.writableLength > patience) stream.destroy();
    }
  }
}

function line(event: ServerEvent): string {
  return `data: ${JSON.stringify(event)}\n\n`;
}

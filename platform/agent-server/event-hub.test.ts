/*
 * Tests the event stream over real local connections: the order and speed of streamed text, the
 * heartbeat, and the cutting off of a stalled reader. Each test starts its own server in fresh
 * places and publishes by calling the conversations inside it directly. Streams have to be open
 * before anything is published, since the hub drops events while nobody listens.
 */
import { createServer, type ServerResponse } from "node:http";
import { connect } from "node:net";
import { expect, onTestFinished, test, vi } from "vitest";
import { createFerrolinClient } from "./client";
import type { ServerEvent } from "./client/records";
import { listenHttp } from "./http/listener";
import { createHandler } from "./routes";
import { openServices } from "./services";
import { makePlaces } from "./testing/open-server";

const quantity = 20_000;

async function open(port: number) {
  const client = createFerrolinClient({ baseUrl: `http://127.0.0.1:${port}` });
  return (await client.global.event()).stream;
}

/** The server without a password, and its inside. */
async function openInside() {
  const places = makePlaces();
  const services = openServices(places.env);
  const rules = { port: 0, hostname: "127.0.0.1", username: "", cors: [] };
  const http = await listenHttp(rules, createHandler(services), services.log);
  onTestFinished(async () => {
    await services.close();
    await http.close();
    places.remove();
  });
  const { conversations } = services;
  const { id: sessionID } = conversations.createSession({ directory: places.directory });
  const part = { id: "prt_1", messageID: "msg_1", sessionID, type: "text" as const };
  return { conversations, port: http.port, part };
}

test("20,000 pieces of text arrive in order, nearly as fast as a bare answer brings them", async () => {
  const { conversations, port, part } = await openInside();
  const pieces = Array.from({ length: quantity }, (_, index) => `mot${index} `);

  // Other kinds of events are skipped. Leaving the loop also ends the stream, so each measurement
  // needs a new one.
  const received = async (stream: AsyncIterable<ServerEvent>) => {
    const items: ServerEvent[] = [];
    for await (const item of stream) {
      if (item.payload.type === "message.part.delta") items.push(item);
      if (items.length === quantity) break;
    }
    return items;
  };

  async function throughServer() {
    const stream = await open(port);
    const start = performance.now();
    let text = "";
    // The loop never awaits, so no timer of the hub can fire before all pieces are handed over;
    // the time taken covers publishing and reading.
    for (const piece of pieces) {
      text += piece;
      conversations.appendText({ ...part, text }, piece);
    }
    const items = await received(stream);
    return { items, took: performance.now() - start };
  }

  async function bare(items: ServerEvent[]) {
    let response: ServerResponse | undefined;
    const server = createServer((_request, opened) => {
      response = opened;
      // Without this the headers would wait for the first write, and the client's open below would
      // not return before it.
      opened.flushHeaders();
    });
    await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
    const address = server.address();
    const stream = await open(typeof address === "object" && address ? address.port : 0);
    const start = performance.now();
    // The same events in the same framing as the hub's, but one write each and no gathering.
    for (const item of items) response?.write(`data: ${JSON.stringify(item)}\n\n`);
    await received(stream);
    const took = performance.now() - start;
    server.close();
    server.closeAllConnections();
    return took;
  }

  // The best of three: the machine has other things to do as well.
  const times: { ours: number; bare: number }[] = [];
  for (let round = 0; round < 3; round += 1) {
    const { items, took } = await throughServer();
    expect(items.map(deltaOf)).toEqual(pieces);
    times.push({ ours: took, bare: await bare(items) });
  }
  const best = (name: "ours" | "bare") => Math.min(...times.map((time) => time[name]));
  // A ratio rather than a fixed time, so that slow machines pass too.
  expect(best("ours")).toBeLessThan(3 * best("bare"));
});

function deltaOf({ payload }: ServerEvent) {
  return payload.type === "message.part.delta" ? payload.properties.delta : undefined;
}

test("a stream speaks at least every ten seconds", async () => {
  // Has to come before the server is opened, as the hub starts its interval when it is created.
  // Timeouts and immediates stay real, because the hub sends with them.
  vi.useFakeTimers({ toFake: ["setInterval"] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  const { port } = await openInside();
  const stream = (await open(port))[Symbol.asyncIterator]();
  expect(await stream.next()).toMatchObject({ value: { payload: { type: "server.connected" } } });
  vi.advanceTimersByTime(10_000);
  expect(await stream.next()).toMatchObject({ value: { payload: { type: "sync" } } });
});

test("a reader that takes nothing any more is cut off, the others go on", async () => {
  const { conversations, port, part } = await openInside();
  // A raw socket, because it can stop reading while its connection stays open.
  const stuck = connect(port, "127.0.0.1");
  const cut = new Promise((resolve) => stuck.once("close", resolve));
  // Being cut off may arrive as a reset, and an error without a listener would be thrown.
  stuck.on("error", () => {});
  stuck.write("GET /global/event HTTP/1.1\r\nHost: localhost\r\n\r\n");
  // The first bytes show that the hub has taken this stream in.
  await new Promise((resolve) => stuck.once("data", resolve));
  stuck.pause();

  const stream = await open(port);
  const text = "x".repeat(1024 * 1024);
  let pieces = 0;
  // Each event that arrives publishes the next megabyte, beginning with the greeting. The healthy
  // reader thus keeps up, while up to 40 MB pile up for the stuck one, well over the 16 MB the hub
  // lets wait.
  for await (const { payload } of stream) {
    if (payload.type === "message.part.delta") pieces += 1;
    if (pieces === 40) break;
    conversations.appendText({ ...part, text }, text);
  }
  // A paused socket doesn't get to its end, so it must read on before it can report the close.
  stuck.resume();
  await cut;
});

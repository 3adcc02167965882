/*
 * Checks when the event reader delivers, when it reconnects and what it still hands over at its
 * end, against streams that the tests fill by hand. Fake timers drive the clock, so delivery times
 * are exact milliseconds since the reader was set up. The reader lives in a Solid root whose
 * disposal runs its cleanup. It opens its stream asynchronously, so a test has to advance the
 * clock before it sends an item.
 */
import { createRoot } from "solid-js";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { FerrolinClient, ServerEvent } from "../../../platform/agent-server/client";
import { createEventReader } from "./event-reader";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A reader of streams that say what the test tells them, and what it delivered when. */
function follow() {
  // One signal for each stream opened, in order; an aborted one is a connection the reader gave
  // up.
  const opened: AbortSignal[] = [];
  // Each new stream replaces this, so items go to the latest one; before the first they are
  // dropped.
  let tell = (_item: ServerEvent) => {};
  const event = async ({ signal = new AbortController().signal } = {}) => {
    opened.push(signal);
    const stream = new ReadableStream<ServerEvent>({
      start(controller) {
        tell = (item) => controller.enqueue(item);
        // Stands in for a real request, which fails when aborted; without it the reader would wait
        // on the stream for good.
        signal.addEventListener("abort", () => controller.error(signal.reason));
      },
    });
    return { stream: stream as ReadableStream<ServerEvent> & AsyncIterable<ServerEvent> };
  };
  const start = Date.now();
  const delivered: [type: string, after: number][] = [];
  const { reader, dispose } = createRoot((dispose) => {
    const reader = createEventReader({
      url: "http://a",
      transport: "webview",
      connect: () => ({ global: { event } }) as unknown as FerrolinClient,
    });
    reader.on("/a", ({ type }) => delivered.push([type, Date.now() - start]));
    void reader.start();
    return { reader, dispose };
  });
  return {
    opened,
    delivered,
    dispose,
    isOpen: reader.isOpen,
    // Looks the variable up at each call; handing out its present value would fix the function
    // that drops items.
    tell: (item: ServerEvent) => tell(item),
  };
}

const text: ServerEvent = {
  directory: "/a",
  payload: {
    type: "message.part.delta",
    properties: {
      sessionID: "s",
      messageID: "m",
      partID: "p",
      field: "text",
      delta: "a",
      offset: 0,
    },
  },
};
const idle: ServerEvent = {
  directory: "/a",
  payload: { type: "session.idle", properties: { sessionID: "s" } },
};

test("streamed text comes every second frame, anything else with the next one", async () => {
  const { delivered, tell, dispose } = follow();
  await vi.advanceTimersByTimeAsync(100);
  tell(text);
  await vi.advanceTimersByTimeAsync(5);
  // Sent at 105 ms, after the delivery at 100, so it is due two frames of 16 ms later, at 132.
  tell(text);
  await vi.advanceTimersByTimeAsync(40);
  tell(text);
  await vi.advanceTimersByTimeAsync(1);
  // The text sent at 145 would wait until 164. This event at 146 is due one frame after 132, so it
  // pulls the delivery forward to 148, and the text goes first because it came first.
  tell(idle);
  await vi.advanceTimersByTimeAsync(100);
  dispose();
  expect(delivered).toEqual([
    ["message.part.delta", 100],
    ["message.part.delta", 132],
    ["message.part.delta", 148],
    ["session.idle", 148],
  ]);
});

test("a silent stream is opened anew, a page kept for later reads none", async () => {
  const log = vi.spyOn(console, "error");
  const { opened, dispose } = follow();
  // Silence ends the first stream at 15,000 ms and the next opens 250 ms later, so at 15,200 there
  // is still only one.
  await vi.advanceTimersByTimeAsync(15_200);
  expect(opened.map(({ aborted }) => aborted)).toEqual([true]);
  await vi.advanceTimersByTimeAsync(100);
  expect(opened.map(({ aborted }) => aborted)).toEqual([true, false]);

  dispatchEvent(new PageTransitionEvent("pagehide"));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(opened.map(({ aborted }) => aborted)).toEqual([true, true]);
  // The persisted flag marks a page that the browser kept and shows again; only then does the
  // reader start anew.
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await vi.advanceTimersByTimeAsync(300);
  expect(opened).toHaveLength(3);
  dispose();
  // Connections that the reader ends itself are no errors to log.
  expect(log).not.toHaveBeenCalled();
});

test("who comes later can ask whether the server is heard", async () => {
  const { tell, isOpen, dispose } = follow();
  const heard = [isOpen()];
  await vi.advanceTimersByTimeAsync(100);
  // Without a directory the event counts as "global", where the reader listens for it.
  tell({ payload: { type: "server.connected", properties: {} } });
  await vi.advanceTimersByTimeAsync(100);
  heard.push(isOpen());
  dispatchEvent(new PageTransitionEvent("pagehide"));
  await vi.advanceTimersByTimeAsync(100);
  heard.push(isOpen());
  dispose();
  expect(heard).toEqual([false, true, false]);
});

test("what waits at the end is still delivered", async () => {
  const { delivered, tell, dispose } = follow();
  await vi.advanceTimersByTimeAsync(100);
  tell(text);
  await vi.advanceTimersByTimeAsync(0);
  tell(idle);
  await vi.advanceTimersByTimeAsync(0);
  // The clock has not moved since the text went out, so the idle event still waits for its frame
  // and only the disposal can deliver it.
  dispose();
  expect(delivered.map(([type]) => type)).toEqual(["message.part.delta", "session.idle"]);
});

/*
 * Checks how news of a folder is gathered before its listeners hear it: the queue joins or drops
 * payloads that later ones make needless, and the delivery hands them on under fake timers. The
 * payload makers share the ids s, m and p, so what they build concerns one text part of one
 * session and can be merged.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { FolderPayload, Part } from "../../../platform/agent-server/client";
import { createEventDelivery } from "./event-delivery";
import { createEventQueue } from "./event-queue";

afterEach(() => vi.useRealTimers());

const part = (text: string): FolderPayload => ({
  type: "message.part.updated",
  properties: { part: { type: "text", id: "p", messageID: "m", sessionID: "s", text } as Part },
});
const delta = (text: string, offset = 0): FolderPayload => ({
  type: "message.part.delta",
  properties: { sessionID: "s", messageID: "m", partID: "p", field: "text", delta: text, offset },
});
const status = (type: "busy" | "idle"): FolderPayload => ({
  type: "session.status",
  properties: { sessionID: "s", status: { type } },
});

test.each([
  [
    "the last status stands in the first one's place",
    [status("busy"), part("a"), status("idle")],
    [status("idle"), part("a")],
  ],
  ["running text arrives as one", [part(""), delta("a"), delta("b", 1)], [part(""), delta("ab")]],
  [
    "a second full update swallows the text before it, and no later one",
    [part(""), delta("a"), part("ab"), delta("c", 2)],
    [part("ab"), delta("c", 2)],
  ],
  [
    "text after the first full update follows it",
    [delta("a"), part("a"), delta("b")],
    [delta("a"), part("a"), delta("b")],
  ],
])("%s", (_what, payloads, delivered) => {
  const queue = createEventQueue();
  for (const payload of payloads) queue.add({ directory: "/a", payload });
  // The same session id in another folder: this busy status must stay apart from those of /a, and
  // behind them, since it came last.
  queue.add({ directory: "/b", payload: status("busy") });
  expect(queue.take()).toEqual([
    ...delivered.map((payload) => ({ directory: "/a", payload })),
    { directory: "/b", payload: status("busy") },
  ]);
  // Taking empties the queue, so nothing is delivered twice.
  expect(queue.take()).toEqual([]);
});

test("news goes on at once when the clock is put back", () => {
  vi.useFakeTimers();
  const { add, listeners } = createEventDelivery();
  const heard: string[] = [];
  listeners.on("/a", ({ type }) => heard.push(type));
  add({ directory: "/a", payload: status("busy") });
  vi.advanceTimersByTime(100);
  // An hour back: a wait reckoned from the time since the last delivery would come out about an
  // hour too long, and the second event would still be unheard after 100 ms.
  vi.setSystemTime(Date.now() - 3_600_000);
  add({ directory: "/a", payload: part("a") });
  vi.advanceTimersByTime(100);
  expect(heard).toEqual(["session.status", "message.part.updated"]);
});

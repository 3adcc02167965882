/*
 * Checks without a server what events do to a folder's store, and whom a server-wide event is told
 * to. Most tests give follow a partial state and some events, then compare the unwrapped store
 * with plain objects. The tables cover streamed text and the total of sessions; the single tests
 * cover what is dropped, kept or left untouched along with a change.
 */
import { createRoot } from "solid-js";
import { unwrap } from "solid-js/store";
import { expect, test } from "vitest";
import type {
  FolderPayload,
  Message,
  Part,
  PermissionRequest,
  Session,
} from "../../../platform/agent-server/client";
import { openStore } from "../testing/open-store";
import { applyDirectoryEvent } from "./directory-events";
import type { DirectoryStore } from "./directory-store";
import { applyGlobalEvent } from "./global-events";

/**
 * One moment for all records, so that two built alike are equal and archive times can be set
 * exactly against update times.
 */
const now = Date.now();

/**
 * The spread is shallow: a time given in more replaces the whole object and has to bring created
 * and updated along.
 */
const session = (id: string, more: Partial<Session> = {}): Session => ({
  id,
  projectID: "p",
  directory: "/a",
  title: id,
  time: { created: now, updated: now },
  ...more,
});
/**
 * The message and session are the ones that delta names too, so only the part's id decides whether
 * a delta finds it.
 */
const part = (id: string, text = ""): Part => ({
  type: "text",
  id,
  messageID: "m1",
  sessionID: "s1",
  text,
});
const message = (id: string) =>
  ({ id, sessionID: "s1", role: "assistant", time: { created: now } }) as Message;

/** A folder's store after the given events. */
function follow(state: Partial<DirectoryStore>, ...events: FolderPayload[]) {
  const { target, pushed } = openStore(state);
  for (const event of events) applyDirectoryEvent(event, target);
  return { store: unwrap(target.store), pushed };
}

/**
 * The offset is the length of the text that came before this piece: "jour" after "Bon" has 3.
 */
const delta = (partID: string, offset: number, text: string): FolderPayload => ({
  type: "message.part.delta",
  properties: { sessionID: "s1", messageID: "m1", partID, field: "text", delta: text, offset },
});
const whole = (text: string): FolderPayload => ({
  type: "message.part.updated",
  properties: { part: part("p2", text) },
});

test.each([
  [
    "grows the part that is loaded",
    [whole(""), delta("p2", 0, "Bon"), delta("p2", 3, "jour")],
    "Bonjour",
  ],
  ["reaches no part that isn't", [delta("p1", 0, "lost"), whole("")], ""],
  ["is not doubled by a page read meanwhile", [whole("Bonjo"), delta("p2", 3, "jour")], "Bonjour"],
  ["leaves no hole after a gap", [whole("Bon"), delta("p2", 5, "ur")], "Bon"],
  ["gives way to the whole part", [whole(""), delta("p2", 0, "Bon"), whole("Bonsoir")], "Bonsoir"],
])("streamed text %s", (_what, events, text) => {
  const { store } = follow({}, ...events);
  // Comparing the whole list also shows that a delta for an unknown part created none.
  expect(store.part.m1).toEqual([part("p2", text)]);
  // There may be no accumulated text, as after a whole part or a dropped delta; if there is some,
  // it must agree with the part.
  expect(store.part_text_accum_delta.p2 ?? text).toBe(text);
});

test("a removed message leaves nothing behind, nor does the last part of one", () => {
  const state = {
    message: { s1: [message("m1"), message("m2")] },
    part: { m1: [part("p1")] },
    part_text_accum_delta: { p1: "a" },
  };
  // The store writes into the very objects it is given, so each run needs a copy or the second
  // would start from what the first left.
  const removedMessage = follow(structuredClone(state), {
    type: "message.removed",
    properties: { sessionID: "s1", messageID: "m1" },
  });
  expect(removedMessage.store.message.s1).toEqual([message("m2")]);
  // The key m1 itself must be gone, not just its list emptied.
  expect(removedMessage.store.part).toEqual({});
  expect(removedMessage.store.part_text_accum_delta).toEqual({});

  const removedPart = follow(structuredClone(state), {
    type: "message.part.removed",
    properties: { sessionID: "s1", messageID: "m1", partID: "p1" },
  });
  // The message is still listed here, yet losing its last part removes the key as well.
  expect(removedPart.store.part).toEqual({});
});

const event = (type: "session.created" | "session.updated" | "session.deleted", info: Session) =>
  ({ type, properties: { info } }) as FolderPayload;

/**
 * Updated one later than archived and never listed below, so neither an update nor a deletion may
 * lower the total.
 */
const archived = session("b", { time: { created: now, updated: now + 1, archived: now } });

test.each([
  ["a new root counts", event("session.created", session("b")), ["a", "b"], 10],
  ["a child does not", event("session.created", session("b", { parentID: "a" })), ["a", "b"], 9],
  ["a known one is not counted twice", event("session.created", session("a")), ["a"], 9],
  ["a deleted one leaves", event("session.deleted", session("a")), [], 8],
  [
    "an archived one leaves",
    event("session.updated", session("a", { time: { created: now, updated: now, archived: now } })),
    [],
    8,
  ],
  ["one that works on in the archive left before", event("session.updated", archived), ["a"], 9],
  ["so did one deleted there", event("session.deleted", archived), ["a"], 9],
])("sessions: %s", (_what, change, ids, total) => {
  // The total starts well above the single listed session, because it never falls below the number
  // of listed roots and a total of 1 could hide a wrong change. From 9, a new root gives 10 and a
  // departure 8.
  const { store } = follow({ session: [session("a")], sessionTotal: 9 }, change);
  expect(store.session.map(({ id }) => id)).toEqual(ids);
  expect(store.sessionTotal).toBe(total);
});

test("a session that pushes an old one out of the list takes its messages along", () => {
  // As old as can be and with nothing that waits or is open, so with a limit of 1 the new session
  // takes its place.
  const old = session("a", { time: { created: 0, updated: 0 } });
  const { store } = follow(
    { limit: 1, session: [old], message: { a: [message("m1")] } },
    event("session.created", session("b")),
  );
  expect(store.session.map(({ id }) => id)).toEqual(["b"]);
  expect(store.message).toEqual({});
});

test("a session stays while it waits for an answer or is being read", () => {
  // In order of id, as the store keeps its lists. Only "idle" has no reason to stay.
  const ids = ["asks", "idle", "permits", "read"];
  const old = ids.map((id) => session(id, { time: { created: 0, updated: 0 } }));
  // Carries the fields of both kinds of request, so that it can stand in either list.
  const request = { id: "r", permission: "bash", patterns: [], questions: [] };
  const state: Partial<DirectoryStore> = {
    limit: 1,
    session: old,
    message: { read: [message("m1")] },
    question: { asks: [{ ...request, sessionID: "asks" }] },
    permission: { permits: [{ ...request, sessionID: "permits" }] },
  };
  const { target } = openStore(state);
  const opened = new Set(["read"]);
  // The target from openStore has an empty set of opened sessions, so a copy with a filled one is
  // passed.
  applyDirectoryEvent(event("session.created", session("zz")), { ...target, opened });
  const store = unwrap(target.store);
  // Sessions in use stay on top of the limit of 1, which leaves four where only "idle" went.
  expect(store.session.map(({ id }) => id)).toEqual(["asks", "permits", "read", "zz"]);
  expect([store.message.read, store.question.asks]).toEqual([
    state.message?.read,
    state.question?.asks,
  ]);
});

test("requests wait under their session until they are answered", () => {
  const request = (id: string): PermissionRequest => ({
    id,
    sessionID: "s1",
    permission: "bash",
    patterns: [],
  });
  const asked = (id: string): FolderPayload => ({
    type: "permission.asked",
    properties: request(id),
  });
  // The later request has the lower id, so it goes in before the first, and the reply must then
  // remove the second place.
  const { store } = follow({}, asked("r2"), asked("r1"), {
    type: "permission.replied",
    properties: { sessionID: "s1", requestID: "r2" },
  });
  expect(store.permission).toEqual({ s1: [request("r1")] });
});

test("records that an event did not change keep their identity", () => {
  createRoot((dispose) => {
    const first = message("m1");
    const { store } = follow(
      { message: { s1: [first] } },
      { type: "message.updated", properties: { info: message("m2") } },
    );
    // Compares identity, not content: m2 has to be added to the list without m1 being copied or
    // rebuilt.
    expect(store.message.s1?.[0]).toBe(first);
    dispose();
  });
});

test("a view written by the agent is told to both kinds of screens", () => {
  const told: unknown[] = [];
  applyGlobalEvent(
    { type: "db.changed", properties: { tool: "view_write", path: "views/a.mdx" } },
    {
      project: [],
      setGlobalProject: () => {},
      refresh: () => {},
      onDbChanged: (change) => told.push(change),
      onAnalyticsChanged: (change) => told.push(change),
    },
  );
  // Both listeners push to one array, so this also fixes their order: the plain change first, then
  // the created view.
  expect(told).toEqual([
    { tool: "view_write", path: "views/a.mdx" },
    { action: "created", path: "views/a.mdx", tool: "view_write" },
  ]);
});

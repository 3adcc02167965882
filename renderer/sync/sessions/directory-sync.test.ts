/*
 * Runs a folder's sync against a small fake server, with the real event handling and answer reader
 * around one shared store. open builds the set: page supplies the messages, tell plays an event of
 * the folder, connect plays a new connection, and close ends the owner as a leaving screen would.
 * The tests then compare the raw store with what a conversation should show after gaps, evictions,
 * archiving and events that overtake an answer.
 */
import { createRoot } from "solid-js";
import { unwrap } from "solid-js/store";
import { expect, onTestFinished, test, vi } from "vitest";
import type { FolderPayload, Message, Part, Session } from "../../../platform/agent-server/client";
import type { ServerEvents } from "../events/event-reader";
import { createAnswerReader } from "../root/answers";
import { applyDirectoryEvent } from "../stores/directory-events";
import { openStore } from "../testing/open-store";
import { createDirectorySync, type DirectorySyncRoot } from "./directory-sync";

const info = (id: string) =>
  ({ id, sessionID: "s", role: "assistant", time: { created: 1 } }) as Message;
const part = (text: string): Part => ({
  type: "text",
  id: "p",
  messageID: "m1",
  sessionID: "s",
  text,
});
/**
 * offset is the length of the text before the addition, which lets a delta be placed against a
 * part that was loaded separately.
 */
const delta = (offset: number, text: string): FolderPayload => ({
  type: "message.part.delta",
  properties: {
    sessionID: "s",
    messageID: "m1",
    partID: "p",
    field: "text",
    delta: text,
    offset,
  },
});

type Page = { info: Message; parts: Part[] }[];

/** A folder's sync whose server answers with the given page, and tells events in between. */
function open(page: () => Page, meanwhile: FolderPayload[] = []) {
  const { target } = openStore();
  const listeners = new Set<Parameters<ServerEvents["listen"]>[0]>();
  const listen: ServerEvents["listen"] = (listener) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  // Folder events carry "/a" and connections carry "global", so each handler hears only the name
  // it asked for.
  const on: ServerEvents["on"] = (directory, handler) =>
    listen(({ name, details }) => {
      if (name === directory) handler(details);
    });
  const connect = () => {
    const details = { type: "server.connected", properties: {} } as const;
    for (const listener of listeners) listener({ name: "global", details });
  };
  // The store changes before the listeners hear of it, so handlers of the sync find the event
  // already applied.
  const tell = (details: FolderPayload) => {
    applyDirectoryEvent(details, target);
    for (const listener of listeners) listener({ name: "/a", details });
  };
  const messages = async () => {
    // The page is taken before the events are told, so the answer is older than they are, as when
    // a server goes on writing while it replies.
    const data = page();
    for (const event of meanwhile) tell(event);
    return { data, response: new Response() };
  };
  const todos = [{ id: "1", content: "Lire", status: "pending" }];
  // Cloned for each answer, because a Solid store wraps the objects it is given and later changes
  // would reach the fixture.
  const todo = async () => ({ data: structuredClone(todos) });
  const client = { session: { messages, todo, get: async () => ({}) } };
  const { sync, close } = createRoot((close) => ({
    close,
    sync: createDirectorySync("/a", {
      scope: "local",
      data: { session_todo: {} },
      child: () => [target.store, target.setStore],
      client: () => client,
      events: { on },
      read: createAnswerReader({ listen }, Promise.resolve(), () => target),
      // The same target serves events and sync, so a session that an event takes out of opened is
      // at once no longer tracked by the sync.
      loadedSessions: () => target,
      setSessionTodo: () => {},
    } as unknown as DirectorySyncRoot),
  }));
  // The raw object behind the store, which shows later changes without being fetched again.
  return { sync, close, connect, tell, store: unwrap(target.store) };
}

// The loaded "Bon" has 3 characters, so "jour" at offset 3 makes "Bonjour" with 7, and " Ana" then
// fits at 7. m2 is missing from the page but was told of during the request, so it has to stay.
test("a conversation opened while its answer streams in misses nothing of it", async () => {
  const { sync, tell, store } = open(
    () => [{ info: info("m1"), parts: [part("Bon")] }],
    [delta(3, "jour"), { type: "message.updated", properties: { info: info("m2") } }],
  );
  await sync.session.sync("s");
  tell(delta(7, " Ana"));
  expect(store.message.s?.map(({ id }) => id)).toEqual(["m1", "m2"]);
  expect(store.part.m1).toEqual([part("Bonjour Ana")]);
});

// The empty page alone must not remove the sent message. Once message.updated has confirmed it,
// the removal counts, and the next load may not bring it back.
test("a sent message stays while the server lacks it, and goes once it was taken back", async () => {
  const { sync, tell, store } = open(() => []);
  await sync.session.sync("s");
  sync.session.optimistic.add({ sessionID: "s", message: info("m1"), parts: [part("Bonjour")] });
  await sync.session.sync("s", { force: true });
  expect(store.message.s).toEqual([info("m1")]);

  tell({ type: "message.updated", properties: { info: info("m1") } });
  tell({ type: "message.removed", properties: { sessionID: "s", messageID: "m1" } });
  await sync.session.sync("s", { force: true });
  expect(store.message.s).toEqual([]);
  expect(store.part).toEqual({});
});

// The failed sync leaves the session in the opened set without messages, and that is how the
// catch-up knows it needs a full sync. connect does not wait for the catch-up, hence the polling.
test("a conversation opened while no server answers comes with its return", async () => {
  let isRunning = false;
  const { sync, connect, store } = open(() => {
    if (!isRunning) throw new Error("No answer");
    return [{ info: info("m1"), parts: [] }];
  });
  await expect(sync.session.sync("s")).rejects.toThrow("No answer");
  isRunning = true;
  connect();
  await vi.waitFor(() => expect(store.message.s).toEqual([info("m1")]));
});

// The catch-up takes s2 first, being used last. The archiving of s1 arrives while s2 is read, so
// s1 has left the opened set when its turn comes and must be passed over.
test("a session whose archiving is heard of while others are read again stays closed", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { sync, connect, tell, store } = open(() => [{ info: info("m1"), parts: [] }]);
  for (const id of ["s1", "s2"]) await sync.session.sync(id);
  connect();
  const time = { created: 1, updated: 1, archived: 1 };
  tell({ type: "session.updated", properties: { info: { id: "s1", time } as Session } });
  await vi.runAllTimersAsync();
  expect(Object.keys(store.message)).toEqual(["s2"]);
});

// The first load gets the page with m1, the forced one an empty page; no event tells of the
// removal, so the load itself has to drop the parts.
test("what was removed unheard goes with its parts", async () => {
  const pages: Page[] = [[{ info: info("m1"), parts: [part("Bonjour")] }], []];
  const { sync, store } = open(() => pages.shift() ?? []);
  await sync.session.sync("s");
  await sync.session.sync("s", { force: true });
  expect([store.message.s, store.part]).toEqual([[], {}]);
});

// After the archiving, m2 arrives by event and leaves a list that looks loaded but lacks m1. The
// session is no longer tracked, so the next sync forgets its pages and reads them again.
test("a session that returns from the archive is loaded again, whatever came since", async () => {
  const { sync, tell, store } = open(() => [{ info: info("m1"), parts: [] }]);
  const time = { created: 1, updated: 1, archived: 1 };
  await sync.session.sync("s");
  tell({ type: "session.updated", properties: { info: { id: "s", time } as Session } });
  tell({ type: "message.updated", properties: { info: info("m2") } });
  expect(store.message.s).toEqual([info("m2")]);
  await sync.session.sync("s");
  expect(store.message.s).toEqual([info("m1")]);
});

// Ending the owner empties the lists, since no catch-up would keep them current from then on.
test("lists that no screen watches any more are not trusted by the next one", async () => {
  const { sync, close, store } = open(() => []);
  await sync.session.todo("s");
  expect(store.todo.s).toHaveLength(1);
  close();
  expect(store.todo).toEqual({});
});

// Indexes 0 to 41 open 42 sessions against a limit of 40. s0 is passed over for its question, so
// s1 goes when s40 is opened and s2 when s41 is.
test("a question keeps waiting, however many other sessions are opened", async () => {
  const { sync, tell, store } = open(() => []);
  const question = { id: "q", sessionID: "s0", questions: [] };
  tell({ type: "question.asked", properties: question });
  for (let index = 0; index <= 41; index++) await sync.session.sync(`s${index}`);
  expect([store.question.s0, store.message.s1]).toEqual([[question], undefined]);
});

// Evicting drops only what can be loaded again. Status and permission come by events alone, so
// they stay until the session itself is deleted.
test("a session whose messages are evicted still works and waits, until it is deleted", async () => {
  const { sync, tell, store } = open(() => [{ info: info("m1"), parts: [] }]);
  const permission = { id: "p", sessionID: "s", permission: "bash", patterns: [] };
  const status = { type: "busy" } as const;
  await sync.session.sync("s");
  tell({ type: "session.status", properties: { sessionID: "s", status } });
  tell({ type: "permission.asked", properties: permission });
  sync.session.evict("s");
  expect(store).toMatchObject({ message: {}, permission: { s: [permission] } });
  expect([store.message.s, store.session_status.s]).toEqual([undefined, status]);
  const time = { created: 1, updated: 1 };
  tell({ type: "session.deleted", properties: { info: { id: "s", time } as Session } });
  expect([store.permission, store.session_status]).toEqual([{}, {}]);
});

/*
 * Checks that an answer from the server never undoes news that arrived while it was on its way.
 * The reader waits for the first connection, listens while it asks, shows the answer and then has
 * to bring the events heard meanwhile back into the store. The tests play the server themselves:
 * their ask functions send events to the reader's listeners before they return.
 */
import { reconcile, unwrap } from "solid-js/store";
import { expect, test } from "vitest";
import type {
  FolderPayload,
  Message,
  PermissionRequest,
  Session,
} from "../../../platform/agent-server/client";
import type { ServerEvents } from "../events/event-reader";
import { applyDirectoryEvent } from "../stores/directory-events";
import type { DirectoryStore } from "../stores/directory-store";
import { openStore } from "../testing/open-store";
import { createAnswerReader, firstConnection, type ReadAnswer } from "./answers";

const request = (id: string): PermissionRequest => ({
  id,
  sessionID: "s",
  permission: "bash",
  patterns: [],
});
const time = { created: 1, updated: Date.now() };
const session = (id: string): Session => ({
  id,
  projectID: "p",
  directory: "/a",
  title: id,
  time,
});

/** The store after an answer that left the server before the given events, and arrives after them. */
async function readPast(
  state: Partial<DirectoryStore>,
  kind: Parameters<ReadAnswer>[1],
  answer: Partial<DirectoryStore>,
  events: FolderPayload[],
) {
  const { target } = openStore(state);
  const listeners = new Set<Parameters<ServerEvents["listen"]>[0]>();
  // A stand-by for the event stream that keeps its listeners in a set, so the end of the listening
  // can be checked too.
  const listen: ServerEvents["listen"] = (listener) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  const read = createAnswerReader({ listen }, Promise.resolve(), () => target);
  const ask = async () => {
    // As in live use, an event changes the store at once and is also told to whoever listens. The
    // reader must already be listening when it asks, or it would miss these.
    for (const details of events) {
      applyDirectoryEvent(details, target);
      for (const listener of listeners) listener({ name: "/a", details });
    }
  };
  // The folder is asked for with a slash at its end while events name it without one; both must
  // count as the same. The answer overwrites the fields it holds, and with them what the events
  // had just changed.
  await read("/a/", kind, ask, () => target.setStore(reconcile({ ...target.store, ...answer })));
  // A listener left behind would go on collecting events after the answer was shown.
  expect(listeners.size).toBe(0);
  return unwrap(target.store);
}

test("nothing is asked before the server's events are heard", async () => {
  // Does nothing until firstConnection registers its handler, which then takes this place.
  let tell = (_payload: { type: "server.connected"; properties: object }) => {};
  const on: ServerEvents["on"] = (_directory, handler) => {
    tell = handler as typeof tell;
    return () => {};
  };
  const { target } = openStore();
  const events = { on, listen: () => () => {}, isOpen: () => false };
  const read = createAnswerReader(events, firstConnection(events), () => target);
  const steps: string[] = [];
  const reading = read(
    "/a",
    "todo.",
    async () => steps.push("asked"),
    () => steps.push("shown"),
  );
  // Gives a reader that doesn't wait the time to ask too early; "asked" would then stand before
  // "heard".
  await new Promise((done) => setTimeout(done));
  steps.push("heard");
  tell({ type: "server.connected", properties: {} });
  await reading;
  expect(steps).toEqual(["heard", "asked", "shown"]);
});

test("an answer from before a break of the stream is asked for once more", async () => {
  const { target } = openStore();
  const listeners = new Set<Parameters<ServerEvents["listen"]>[0]>();
  const listen: ServerEvents["listen"] = (listener) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  const read = createAnswerReader({ listen }, Promise.resolve(), () => target);
  const answers = ["old", "new"];
  const shown: unknown[] = [];
  const ask = async () => {
    const answer = answers.shift();
    const details = { type: "server.connected", properties: {} } as const;
    // Only the first request meets a new connection. Events may have been lost in the break, so
    // "old" can't be completed from what was heard and must not be shown.
    if (answer === "old") for (const listener of listeners) listener({ name: "global", details });
    return answer;
  };
  await read("/a", "todo.", ask, (answer) => shown.push(answer));
  expect(shown).toEqual(["new"]);
});

test("a question answered meanwhile does not come back, nor does a new one go", async () => {
  const state = { permission: { s: [request("old")] } };
  // The answer is a copy, so that events changing the store can't change the answer along with it.
  // It still holds "old" and lacks "new", just as if it had left the server before both events.
  const { permission } = await readPast(state, "permission.", structuredClone(state), [
    { type: "permission.replied", properties: { sessionID: "s", requestID: "old" } },
    { type: "permission.asked", properties: request("new") },
  ]);
  expect(permission).toEqual({ s: [request("new")] });
});

test("a session that ended its work meanwhile, or is gone, is not shown at work", async () => {
  // The answer calls both sessions busy, though one has become idle and the other was deleted by
  // the time it arrives.
  const answer: Partial<DirectoryStore> = {
    session_status: { s: { type: "busy" }, gone: { type: "busy" } },
  };
  const { session_status } = await readPast({}, "session.", answer, [
    { type: "session.status", properties: { sessionID: "s", status: { type: "idle" } } },
    { type: "session.deleted", properties: { info: session("gone") } },
  ]);
  expect(session_status).toEqual({ s: { type: "idle" } });
});

test("messages of a session deleted meanwhile do not come back", async () => {
  const info = { id: "m", sessionID: "gone", role: "assistant", time: { created: 1 } } as Message;
  // The deletion is a session event, yet it has to count for an answer about messages:
  // message.updated applied again without it could bring the message back.
  const { message } = await readPast({}, "message.", {}, [
    { type: "message.updated", properties: { info } },
    { type: "session.deleted", properties: { info: session("gone") } },
  ]);
  expect(message).toEqual({});
});

test("sessions begun and deleted meanwhile count once", async () => {
  const state = { session: [session("a"), session("b")], sessionTotal: 2 };
  // This answer knows of the deletion of a already, but not of c. Counting the deletion again
  // would give 1 - 1 + 1 = 1; since a is no longer in the list, only c may change the total, to 2.
  const answer = { session: [session("b")], sessionTotal: 1 };
  const store = await readPast(state, "session.", answer, [
    { type: "session.deleted", properties: { info: session("a") } },
    { type: "session.created", properties: { info: session("c") } },
  ]);
  expect(store.session.map(({ id }) => id)).toEqual(["b", "c"]);
  expect(store.sessionTotal).toBe(2);
});

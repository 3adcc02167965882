/*
 * Tests the queue of prompts that wait for the agent, from the stored record to the request that
 * leaves. The helpers write a record, open a desk on it and report statuses as the server would;
 * the tests then count requests and what still waits. Tests that take prompts use ids of their
 * own, because a claim outlasts the test that made it.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { Persist } from "../../foundation/storage/targets";
import { useSync } from "../../sync/bundles/contexts";
import { madeConversation } from "../../timeline/testing/made-conversation";
import { directory, openDesk } from "../testing/open-desk";
import { readQueues } from "./followups";

/**
 * Has the fields that reading the record insists on: text ids and agent, a model object, a prompt
 * that isn't empty and a context list. Lacking one, the item would be dropped.
 */
const draft = (id: string, content: string) => ({
  id,
  sessionID: "ses_1",
  sessionDirectory: directory,
  prompt: [{ type: "text", content, start: 0, end: content.length }],
  context: [],
  agent: "comptable",
  model: { providerID: "atelier", modelID: "plume" },
});

function stored(queued: object[]) {
  const { storage = "", key } = Persist.workspace(directory, "followup");
  return { [`${storage}:${key}`]: JSON.stringify({ items: { ses_1: queued } }) };
}

/** Who takes a prompt keeps it as long as the page lives, which is longer than a test. */
async function openQueue([first, second]: [string, string], answer: () => unknown) {
  // The first text begins with an empty line on purpose: the queue shows the first line that isn't
  // blank, trimmed, hence "Préparez la TVA." below.
  const queued = [draft(first, "\n Préparez la TVA."), draft(second, "Puis le bilan.")];
  let sync: ReturnType<typeof useSync> | undefined;
  const desk = await openDesk("ses_1", {
    items: stored(queued),
    answers: { "session.promptAsync": answer },
    // The sync context exists only inside the desk, so a component drawn there fetches it for the
    // wait below.
    screens(props) {
      sync = useSync();
      return props.children;
    },
  });
  onTestFinished(desk.close);
  // What it asked its folder for before would come as news after what it is told.
  await vi.waitFor(() => expect([desk.connected(), sync?.data.status]).toEqual([true, "complete"]));
  const { followups, shown } = desk.state;
  await vi.waitFor(() =>
    expect(followups.waiting()).toEqual([
      { id: first, text: "Préparez la TVA." },
      { id: second, text: "Puis le bilan." },
    ]),
  );
  const tell = (type: "idle" | "busy") => {
    const properties = { sessionID: "ses_1", status: { type } };
    desk.emit({ directory, payload: { type: "session.status", properties } });
  };
  /** Until the page knows it: what follows from that has begun by then. */
  async function become(type: "idle" | "busy") {
    tell(type);
    await vi.waitFor(() => expect(shown.statusType()).toBe(type));
  }
  const sent = () => desk.callsOf("session.promptAsync").length;
  return { ...desk, followups, tell, become, sent };
}

test("what an earlier run left waits for the user's word, and then goes one after the other", async () => {
  const { followups, sent, tell, become } = await openQueue(["msg_1", "msg_2"], () => ({}));
  // Turning idle would set off a queue that isn't paused. This one was read from storage and is
  // therefore paused, so the count stays 0.
  await become("busy");
  await become("idle");
  expect([sent(), followups.sending()]).toEqual([0, undefined]);

  // The user's word lifts the pause for the session, not just for this prompt. That is why the
  // next idle status sends the second without another call.
  await followups.sendNow("msg_1");
  expect([sent(), followups.waiting().length]).toEqual([1, 1]);
  await become("busy");
  expect([sent(), followups.sending()]).toEqual([1, undefined]);
  tell("idle");
  await vi.waitFor(() => expect([sent(), followups.waiting().length]).toEqual([2, 0]));
});

test("one that is refused stays, and the others wait behind it", async () => {
  const { followups } = await openQueue(["msg_3", "msg_4"], () => {
    throw new Error("refusé");
  });
  // The refusal doesn't reject here, since sending catches it, tells it and marks the item as
  // failed. A failed item at the head holds the queue, so both still wait.
  await followups.sendNow("msg_3");
  expect([followups.sending(), followups.waiting().length]).toEqual([undefined, 2]);
});

test("a prompt that one window sent or took back waits in no other", async () => {
  const first = await openQueue(["msg_5", "msg_6"], () => ({}));
  const second = await openQueue(["msg_5", "msg_6"], () => ({}));
  await first.followups.sendNow("msg_5");
  await vi.waitFor(() => expect(second.followups.waiting()).toMatchObject([{ id: "msg_6" }]));
  // Taking a prompt back for editing removes it from the other window too, without a request: the
  // totals stay 1 and 0.
  await second.followups.edit("msg_6");
  await vi.waitFor(() => expect(first.followups.waiting()).toEqual([]));
  expect([first.sent(), second.sent()]).toEqual([1, 0]);
});

test("one that had arrived when its window was killed isn't offered again", async () => {
  const { messages, questions } = madeConversation(2, 0, "ses_1");
  // The first item names a message that the conversation already holds, so it counts as arrived
  // and is removed. No loaded message is called msg_80, so the second stays.
  const desk = await openDesk("ses_1", {
    items: stored([
      { ...draft("msg_7", "Reçu"), messageID: questions[0]?.id },
      { ...draft("msg_8", "Jamais parti"), messageID: "msg_80" },
    ]),
    answers: { "session.messages": () => messages.map((info) => ({ info, parts: [] })) },
  });
  onTestFinished(desk.close);
  const { followups } = desk.state;
  await vi.waitFor(() => expect(followups.waiting()).toMatchObject([{ id: "msg_8" }]));
});

test("a damaged record costs its own prompt at most", () => {
  const whole = draft("msg_1", "Bonjour");
  // The first entry fails for its model being a text, the last for being null, and the whole one
  // between them is kept. The 4 isn't a list, so ses_2 gets no queue at all.
  const stored = { items: { ses_1: [{ ...whole, model: "plume" }, whole, null], ses_2: 4 } };
  expect(readQueues(stored).items).toEqual({ ses_1: [whole] });
  // A record of the wrong kind gives empty queues instead of an error.
  expect(readQueues("rien").items).toEqual({});
});

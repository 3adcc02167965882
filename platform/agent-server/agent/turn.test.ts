/*
 * Runs whole turns of the agent against a scripted model and checks the events sent, the messages
 * stored and the state left behind. The tests cover streaming, stopping, messages that arrive
 * mid-turn, retries, a full disk and the naming of conversations. Each test gets its own agent,
 * scripts the answers first and then prompts. Where the timing matters, it starts listening for an
 * event before it triggers that event, since the event could otherwise pass unseen.
 */
import { mkdirSync } from "node:fs";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { FolderPayload } from "../client/records";
import { ScriptedProvider } from "../providers/scripted";
import { openAgent, type TestAgent } from "./testing/open-agent";

let agent: TestAgent;

beforeEach(() => {
  agent = openAgent();
  // `mkdirSync` throws if the folder is there already, so `openAgent` has to leave it uncreated.
  mkdirSync(agent.directory);
});
afterEach(() => agent.close());

/** The events in short, without the deltas. */
function told(events: FolderPayload[]): string[] {
  // An empty array drops an event. A finished answer reads `assistant done`, a running tool `bash
  // running`.
  return events.flatMap((event) => {
    if (event.type === "message.part.delta") return [];
    if (event.type === "session.status") return [event.properties.status.type];
    if (event.type === "message.part.updated") {
      const { part } = event.properties;
      return part.type === "tool" ? [`${part.tool} ${part.state.status}`] : [part.type];
    }
    if (event.type === "message.updated") {
      const { info } = event.properties;
      const done = info.role === "assistant" && info.time.completed ? " done" : "";
      return [info.role + done];
    }
    return [event.type];
  });
}

test("an answer with a tool call streams, and the model goes on until it has no more calls", async () => {
  // The array is one answer made of three steps; the string after it is the answer to the second
  // request, which follows because the first ended in a tool call.
  agent.answers(
    [{ reasoning: "Voyons." }, { text: "Je note." }, { tool: "todowrite", input: { todos: [] } }],
    "Tout est en ordre.",
  );
  agent.events.length = 0;
  await agent.ask("Où en est la TVA ?");
  expect(told(agent.events)).toEqual([
    ...["user", "text", "session.updated", "busy"],
    // Once more, with what the agent is told.
    "user",
    ...["assistant", "reasoning", "reasoning", "text", "text", "todowrite pending"],
    ...["todowrite running", "todo.updated", "todowrite completed", "assistant done"],
    ...["assistant", "text", "text", "assistant done"],
    ...["session.updated", "idle", "session.idle"],
  ]);
  const deltas = agent.events.flatMap((event) =>
    event.type === "message.part.delta" ? [event.properties.delta] : [],
  );
  // One joined string proves that no piece of the stream was lost, doubled or out of order, across
  // both answers.
  expect(deltas.join("")).toBe("Voyons.Je note.Tout est en ordre.");
  const [question, first, second] = agent.messages();
  expect(question?.info).toMatchObject({ system: expect.stringMatching(/^Tu tiens les comptes/) });
  // The second answer also hangs on the user's question, not on the first answer.
  expect(second?.info).toMatchObject({ parentID: question?.info.id, tokens: { input: 100 } });
  expect(first?.parts.map(({ type }) => type)).toEqual(["reasoning", "text", "tool"]);
});

test("stopping ends a command and the answer, and the conversation goes on", async () => {
  agent.configure({ permission: { bash: "allow" } });
  // The first command prints at once and then blocks for a minute, with a child process still
  // running when the stop arrives.
  agent.answers(
    [
      { tool: "bash", input: { command: "echo début; sleep 60 & wait" } },
      { tool: "bash", input: { command: "echo jamais" } },
    ],
    "Je reprends.",
  );
  // Waits for the output itself, so the stop is sure to hit a command that is under way.
  const running = agent.next(
    "message.part.updated",
    ({ part }) =>
      part.type === "tool" &&
      part.state.status === "running" &&
      part.state.metadata?.output === "début\n",
  );
  await agent.run("session.prompt", { parts: [{ type: "text", text: "Lance" }] });
  await running;
  agent.events.length = 0;
  await agent.run("session.abort");
  // Both calls end as errors, the second included, and the session is idle by the time the abort
  // returns.
  expect(told(agent.events)).toEqual([
    ...["bash error", "bash error", "assistant done", "session.updated", "idle"],
  ]);
  expect(agent.last()).toMatchObject({
    error: { name: "MessageAbortedError" },
    time: { completed: expect.any(Number) },
  });
  await agent.ask("Continue");
  expect(agent.messages().at(-1)?.parts).toMatchObject([{ text: "Je reprends." }]);
});

test("stopping doesn't wait for a model whose files are still being converted", async () => {
  // Replaced at once, as a promise runs its function synchronously; the empty function only
  // satisfies the compiler.
  let end = () => {};
  const conversion = new Promise<never>((_resolve, reject) => {
    end = () => reject(new Error("Trop tard"));
  });
  const asked = vi.fn(() => conversion);
  // The promise stays open during the abort, so a stop that waited for the model would hang here.
  const model = { ...new ScriptedProvider("").model("turn"), doStream: asked };
  // Patched on the prototype, which reaches the provider the agent uses; `onTestFinished` undoes
  // it even when the test fails.
  const made = vi.spyOn(ScriptedProvider.prototype, "model").mockReturnValue(model);
  onTestFinished(() => made.mockRestore());
  await agent.run("session.prompt", { parts: [{ type: "text", text: "Lis ce PDF" }] });
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  await agent.run("session.abort");
  expect(agent.last()).toMatchObject({ error: { name: "MessageAbortedError" } });
  // Settles the promise once everything is checked.
  end();
});

test("a message sent while the agent works is taken up after the current answer", async () => {
  agent.answers([{ wait: 50 }, { text: "Un." }], { when: "Aussi", steps: "Deux." });
  const ended = agent.next("session.idle");
  await agent.run("session.prompt", { parts: [{ type: "text", text: "D’abord" }] });
  const messageID = agent.conversations.nextMessageID(agent.sessionID);
  const prompt = { messageID, parts: [{ type: "text", text: "Aussi" }] };
  await agent.run("session.promptAsync", prompt);
  // The same message is sent twice under one id. The four entries expected below show that the
  // repeat adds neither a question nor an answer.
  await agent.run("session.promptAsync", prompt);
  await ended;
  const entries = agent.messages();
  expect(entries.map(({ info }) => info.role)).toEqual(["user", "assistant", "user", "assistant"]);
  expect(agent.last()).toMatchObject({ parentID: messageID });
});

test("a message sent while the turn is being stopped gets a turn of its own", async () => {
  agent.answers([{ wait: 60_000 }], "Me voici.");
  await agent.run("session.prompt", { parts: [{ type: "text", text: "Attends" }] });
  // Not awaited on purpose: the next prompt has to arrive while the stop is still going on.
  const stopped = agent.run("session.abort");
  const ended = agent.next("session.idle");
  await agent.run("session.prompt", { parts: [{ type: "text", text: "Encore" }] });
  await stopped;
  await ended;
  expect(agent.messages().at(-1)?.parts).toMatchObject([{ text: "Me voici." }]);
});

test("a message sent while a provider asks for an hour's pause is answered at once", async () => {
  // The pause is given in milliseconds and makes one hour.
  const limit = [{ fail: { status: 429, retryAfter: 3_600_000 } }];
  // Three scripted answers serve two questions: the first question uses up both refusals and ends
  // in an error, so `Me voici.` goes to the second.
  agent.answers(limit, limit, "Me voici.");
  const pausing = agent.next("session.status", ({ status }) => status.type === "retry");
  await agent.run("session.prompt", { parts: [{ type: "text", text: "Où en est la TVA ?" }] });
  await pausing;
  await agent.ask("Alors ?");
  const [, refused, , answer] = agent.messages();
  expect(refused?.info).toMatchObject({ error: { name: "APIError" } });
  expect(answer?.parts).toMatchObject([{ text: "Me voici." }]);
  // The refused question still goes along with the later prompt, so the model can answer both.
  expect(JSON.stringify(agent.sent().at(-1)?.prompt)).toContain("Où en est la TVA ?");
});

test("a failing network is tried again without half an answer, a refusal ends the turn", async () => {
  // The first question takes three of these: an overload in the middle of an answer, a failure
  // without a status, and a success. The 401 is left for the second question.
  agent.answers(
    [{ text: "Je com" }, { fail: { status: 529, retryAfter: 5 } }],
    [{ fail: { retryAfter: 5 } }],
    "Je commence.",
    [{ fail: { status: 401, message: "invalid x-api-key" } }],
  );
  agent.events.length = 0;
  await agent.ask("Commence");
  // Each `busy` is one attempt, so three of them with two retries between, and a single end.
  expect(told(agent.events).filter((event) => /retry|busy|idle/.test(event))).toEqual([
    ...["busy", "retry", "busy", "retry", "busy", "idle", "session.idle"],
  ]);
  // The half answer `Je com` from the first attempt must not remain in the stored text.
  expect(agent.messages().map(({ parts }) => parts)).toMatchObject([
    [{ text: "Commence" }],
    [{ text: "Je commence." }],
  ]);
  agent.events.length = 0;
  await agent.ask("Continue");
  expect(told(agent.events).slice(-4)).toEqual([
    ...["assistant done", "session.updated", "session.error", "idle"],
  ]);
  expect(agent.last()).toMatchObject({
    error: { name: "ProviderAuthError", data: { message: expect.stringContaining("Paramètres") } },
  });
});

test("an answer that falls silent is asked for again", async () => {
  // The wait is an hour long, so only a limit on silence can end this attempt.
  agent.answers([{ text: "Je com" }, { wait: 3_600_000 }], "Je commence.");
  const begun = agent.next("message.part.delta");
  const retried = agent.next("session.status", ({ status }) => status.type === "retry");
  // Installed before the question is asked, so that the limit on silence is set on the fake clock.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const asked = agent.ask("Commence");
  await begun;
  // Two and a half minutes of silence are enough to give the answer up. Nothing is awaited before
  // the real clock returns, so what follows in promises sets its timers there.
  vi.advanceTimersByTime(150_000);
  vi.useRealTimers();
  expect(await retried).toMatchObject({
    status: { message: expect.stringContaining("interrompue") },
  });
  await asked;
  expect(agent.messages().at(-1)?.parts).toMatchObject([{ text: "Je commence." }]);
});

// Each row holds the reason for the end, the text so far and the expected message. Even a normal
// `stop` is an error when no text came with it.
test.each([
  ["length", "La TVA est", /coupée/],
  ["content-filter", "", /bloqué/],
  ["stop", "", /rien répondu/],
])(
  "an answer that ends by %s after « %s » isn't taken for a whole one",
  async (end, text, told) => {
    agent.answers([{ text }, { end }]);
    await agent.ask("Explique la TVA");
    expect(agent.last()).toMatchObject({
      error: { data: { message: expect.stringMatching(told) } },
    });
  },
);

test("a message sent before an answer is tried again gets its own answer", async () => {
  // `Deux.` is listed before `Un.` yet belongs to the later question: the entry with `when` is
  // kept for the prompt `Aussi`.
  agent.answers(
    [{ text: "Je com" }, { fail: { status: 529, retryAfter: 50 } }],
    { when: "Aussi", steps: "Deux." },
    "Un.",
  );
  const retried = agent.next("session.status", ({ status }) => status.type === "retry");
  const ended = agent.next("session.idle");
  await agent.run("session.prompt", { parts: [{ type: "text", text: "D’abord" }] });
  await retried;
  // Sent within the pause of 50 ms, before the second attempt. The retry must still answer
  // `D’abord` alone.
  await agent.run("session.prompt", { parts: [{ type: "text", text: "Aussi" }] });
  await ended;
  expect(agent.messages().map(({ parts }) => parts)).toMatchObject([
    [{ text: "D’abord" }],
    [{ text: "Un." }],
    [{ text: "Aussi" }],
    [{ text: "Deux." }],
  ]);
});

test("on a full disk a turn ends, says so, and isn't begun again", async () => {
  agent.answers("Un.", "Deux.");
  // Kept to be put back later; being detached from its object, it needs `call` with `this` below.
  const { saveMessage } = agent.conversations;
  let refused = 0;
  agent.conversations.saveMessage = function (message) {
    // Questions are still stored, so the failure strikes only when the answer is saved.
    if (message.role === "user") return saveMessage.call(this, message);
    refused += 1;
    throw Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" });
  };
  const failed = agent.next("session.error");
  await agent.ask("Commence");
  expect(await failed).toMatchObject({ error: expect.stringContaining("disque est plein") });
  // A loop that began the turn again on each failure would pass this bound.
  expect(refused).toBeLessThan(4);
  const statuses = agent.events.flatMap((event) =>
    event.type === "session.status" ? [event.properties.status.type] : [],
  );
  // `indexOf` finds the first `idle`; if that is also the last status, the turn ended once and
  // wasn't resumed.
  expect(statuses.indexOf("idle")).toBe(statuses.length - 1);
  agent.conversations.saveMessage = saveMessage;
  // No answer could be stored, so the last message is the user's. Sending it again under its id
  // gives one question and one answer, not a second question.
  await agent.ask("Commence", { messageID: agent.last()?.id });
  expect(agent.messages()).toHaveLength(2);
  expect(agent.last()).toMatchObject({
    role: "assistant",
    time: { completed: expect.any(Number) },
  });
});

test("an answer cut off by a full disk is closed as soon as there is room again", async () => {
  agent.answers([{ text: "Je com" }, { wait: 20 }, { text: "mence." }]);
  const { conversations } = agent;
  const { saveMessage, savePart } = conversations;
  const refuse = () => {
    throw Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" });
  };
  const begun = agent.next("message.part.delta");
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const asked = agent.ask("Commence");
  await begun;
  // From the first delta on nothing can be saved, neither the rest of the text nor the end of the
  // answer.
  Object.assign(conversations, { saveMessage: refuse, savePart: refuse });
  await asked;
  // The turn is over, but its stored answer is still open.
  expect(conversations.leftOpen()).toEqual([agent.sessionID]);
  Object.assign(conversations, { saveMessage, savePart });
  // Closing is left to a timer, which the fake clock fires here without a real wait; the answer
  // must be closed as soon as this call returns.
  vi.advanceTimersByTime(6000);
  vi.useRealTimers();
  expect(conversations.leftOpen()).toEqual([]);
  expect(agent.last()).toMatchObject({ error: { name: "UnknownError" } });
});

test("without a connected provider a prompt is refused, and nothing is stored", async () => {
  agent.configure({ disabled_providers: ["test", "openai"] });
  const prompt = () => agent.run("session.prompt", { parts: [{ type: "text", text: "Bonjour" }] });
  // Without `await` or `rejects`: the refusal is thrown straight away, not through a promise.
  expect(prompt).toThrow(/Aucun fournisseur/);
  expect(agent.messages()).toEqual([]);
});

test("the first turn that can names the conversation, unless the user did", async () => {
  // No title is scripted for this turn, so the conversation stays unnamed until the next one.
  agent.answers("Oui.");
  await agent.ask("Bonjour");
  // The quotation marks and the full stop around the title are expected to be gone from the name.
  agent.script({ title: "« Déclaration de TVA. »", answers: ["Oui.", "Oui."] });
  const named = agent.next("session.updated", ({ info }) => info.title === "Déclaration de TVA");
  await agent.ask("Prépare la TVA");
  await named;
  // A title set by the user must survive the next turn.
  agent.conversations.updateSession(agent.sessionID, { title: "À moi" });
  await agent.ask("Encore");
  expect(agent.conversations.session(agent.sessionID)?.title).toBe("À moi");
});

test("a long title is cut between two words", async () => {
  // Too long by its last word: `trimestre` goes as a whole, and an ellipsis takes its place.
  const title =
    "Vérifier les déclarations de TVA de l’année dernière, puis préparer celle du trimestre";
  agent.script({ title, answers: ["Oui."] });
  const named = agent.next("session.updated", ({ info }) => info.title.startsWith("Vérifier"));
  await agent.ask("Bonjour");
  expect((await named).info.title).toBe(
    "Vérifier les déclarations de TVA de l’année dernière, puis préparer celle du…",
  );
});

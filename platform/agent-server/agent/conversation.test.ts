/*
 * Plays whole conversations with scripted answers and checks what is stored, what is announced as
 * events and what the model is sent. The tests cover taking back, forking, summing up, changed
 * files, sub-agents, shell commands and recovery after a crash. A test queues its answers first
 * and then asks, so the order of the queue has to match the order in which the agent calls its
 * model. Each test gets a fresh agent, closed afterwards. Where something happens during a turn,
 * the test starts waiting for the event before it sets the turn off, or it could miss it.
 */
import { mkdirSync } from "node:fs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { bookChanges } from "./book-changes";
import { openAgent, type TestAgent } from "./testing/open-agent";

let agent: TestAgent;

beforeEach(() => {
  agent = openAgent();
  mkdirSync(agent.directory);
});
afterEach(async () => {
  // The background test sets an environment variable, which would otherwise last into the tests
  // that follow.
  vi.unstubAllEnvs();
  await agent.close();
});

/**
 * One string for each message, its parts joined by "|". A part without text shows up as its type,
 * so a call reads "tool" and a request for a summary "compaction".
 */
function texts(id?: string): string[] {
  return agent
    .messages(id)
    .map(({ parts }) => parts.map((part) => ("text" in part ? part.text : part.type)).join("|"));
}

test("what is taken back leaves the model's view at once, and the conversation with the next prompt", async () => {
  agent.answers("Un.", "Deux.", "Trois.");
  await agent.ask("Premier");
  await agent.ask("Deuxième");
  // Index 2 is the second question: the list runs question, answer, question, answer.
  const messageID = agent.messages()[2]?.info.id;
  agent.run("session.revert", { messageID });
  expect(agent.conversations.session(agent.sessionID)?.revert).toEqual({ messageID });
  agent.run("session.unrevert");
  expect(agent.conversations.session(agent.sessionID)?.revert).toBeUndefined();
  // Taking back only set a mark on the session, so all four messages are still stored and the mark
  // could be lifted again.
  expect(texts()).toHaveLength(4);
  agent.run("session.revert", { messageID });
  await agent.ask("Troisième");
  // The new prompt makes the removal final: the second question and its answer give way to the
  // third.
  expect(texts()).toEqual(["Premier", "Un.", "Troisième", "Trois."]);
  expect(JSON.stringify(agent.sent().at(-1))).not.toContain("Deuxième");
});

test("a session's record tells its size and its price; its changes of the books are listed", async () => {
  const _db_mutations = [{ table: "document", inserts: 2, updates: 1, deletes: 0 }];
  agent.toolServers.tools = async () => [
    { name: "fiscal_action", description: "", inputSchema: { type: "object" } },
  ];
  // Just the call with changes set bears mutations in its metadata, so two calls of the same tool
  // differ in whether they touched the books.
  agent.toolServers.call = async (_name, { changes }) => ({
    state: "completed",
    output: "{}",
    metadata: changes ? { _db_mutations } : {},
  });
  const act = (changes: boolean) => ({ tool: "fiscal_action", input: { changes } });
  agent.answers([act(true), act(false)], "Fait.");
  const summary = () => agent.conversations.session(agent.sessionID)?.summary;
  await agent.ask("Enregistre");
  const cost = expect.closeTo(0.00028, 6);
  // Three messages: the question, the answer that made both calls, and "Fait."; the last two count
  // as answers.
  expect(summary()).toEqual({ files: 0, messages: 3, answers: 2, cost });

  const [change, ...others] = bookChanges(agent.messages());
  expect(others).toEqual([]);
  // The listed change keeps its input and its mutations, but the output "{}" that the tool gave is
  // emptied.
  expect(change).toMatchObject({
    parentID: agent.messages()[0]?.info.id,
    part: { state: { input: { changes: true }, metadata: { _db_mutations }, output: "" } },
  });

  // Messages can be taken back, what was done for them stays in the books.
  for (const text of ["Autre chose", "Ou plutôt"]) {
    // Two rounds are needed: in the second, the message that made the change is already gone, and
    // the record must have been carried over by the message that is now taken back in its turn.
    agent.run("session.revert", { messageID: agent.messages()[0]?.info.id });
    agent.answers(`${text} : fait.`);
    await agent.ask(text);
    expect(agent.messages()).toHaveLength(2);
    expect(bookChanges(agent.messages())).toEqual([change]);
  }
  // The model is told beside the new question what stays done, as it no longer sees the call
  // itself.
  expect(agent.sent().at(-1)?.prompt.at(-1)?.content).toMatchObject([
    { text: "Ou plutôt" },
    { text: expect.stringMatching(/reste fait :\n- fiscal_action/) },
  ]);
});

test("a fork holds copies of what was said before the message", async () => {
  agent.answers("Un.", "Deux.");
  await agent.ask("Premier");
  await agent.ask("Deuxième");
  const messageID = agent.messages()[2]?.info.id;
  const copy = agent.run("session.fork", { messageID }) as { id: string; parentID?: string };
  expect(copy.parentID).toBeUndefined();
  expect(texts(copy.id)).toEqual(["Premier", "Un."]);
  const [question, answer] = agent.messages(copy.id);
  // The copied answer has to point to the copied question, not to the one in the first session;
  // hence the new ids.
  expect(answer?.info).toMatchObject({ parentID: question?.info.id, sessionID: copy.id });
  expect(question?.info.id).not.toBe(agent.messages()[0]?.info.id);
});

test("a fork is there whole or not at all, and nothing in it goes on", async () => {
  agent.answers("Un.", "Deux.");
  await agent.ask("Premier");
  await agent.ask("Deuxième");
  const [, answer, next] = agent.messages();
  if (answer?.info.role !== "assistant") throw new Error("There is no answer.");
  const { created } = answer.info.time;
  const { conversations, directory } = agent;
  // Saving the answer without its completed time makes it look as if it were still being written.
  conversations.saveMessage({ ...answer.info, time: { created } });
  const fork = () => agent.run("session.fork", { messageID: next?.info.id }) as { id: string };

  // Events from the two questions are dropped, so that whatever is found below comes from the
  // fork.
  agent.events.length = 0;
  // Only the first save of a part fails. The second fork, further down, meets the real method
  // again.
  vi.spyOn(conversations, "savePart").mockImplementationOnce(() => {
    throw new Error("disk full");
  });
  expect(fork).toThrow("disk full");
  // The failed fork left neither a second session nor an event that would tell of one.
  expect(conversations.list({ directory })).toHaveLength(1);
  expect(agent.events).toEqual([]);

  const [, copied] = agent.messages(fork().id);
  // The copy is closed, because no turn will ever finish it, while the original keeps its open
  // time.
  expect(copied?.info).toMatchObject({ time: { completed: expect.any(Number) } });
  expect(agent.messages()[1]?.info.time).toEqual({ created });
});

test("a full conversation is summed up in the middle of the work, which then goes on", async () => {
  const look = { tool: "list", input: {} };
  // The first answer reports 120,010 tokens, the count to which isNearlyFull adds a quarter of the
  // letters in the tool's result. The answers then serve, in order, the work, the summary, the
  // work resumed, the summary asked for by hand and the last question.
  agent.answers(
    [{ usage: { input: 120_000, output: 10 } }, look],
    "L’utilisateur veut la liste.",
    "La voici.",
    "Autre résumé.",
    "Oui.",
  );
  await agent.ask("Donne la liste");
  expect(texts()).toEqual([
    "Donne la liste",
    "tool",
    "compaction",
    "L’utilisateur veut la liste.",
    "La voici.",
  ]);
  const [, summary, next] = agent.sent();
  // The tool's result came after the last count and was never answered, so it has to be part of
  // what is summed up.
  expect(JSON.stringify(summary?.prompt)).toContain("Ce dossier est vide");
  // No request follows the summary, so recent puts the user's question back in its own words
  // behind it.
  expect(next?.prompt.slice(1)).toMatchObject([
    { role: "user", content: [{ text: expect.stringContaining("veut la liste") }] },
    { role: "user", content: [{ text: "Donne la liste" }] },
  ]);
  await agent.run("session.summarize", { providerID: "test", modelID: "scripted" });
  await agent.ask("Tu suis ?");
  // This time a new question follows the summary, and the old one is no longer repeated.
  expect(agent.sent().at(-1)?.prompt.slice(1)).toMatchObject([
    { content: [{ text: expect.stringContaining("Autre résumé.") }] },
    { content: [{ text: "Tu suis ?" }] },
  ]);
});

test("a conversation that the provider finds too long is summed up and goes on", async () => {
  const tooLong = { fail: { status: 400, message: "prompt is too long: 210000 tokens" } };
  // "Un." answers the first question. The second is refused, summed up and answered with "Deux.".
  // The third is refused, summed up and refused again, which ends the turn with an error instead
  // of another round.
  agent.answers("Un.", [tooLong], "Résumé.", "Deux.", [tooLong], "Résumé.", [tooLong]);
  await agent.ask("Premier");
  await agent.ask("Deuxième");
  expect(texts().slice(2)).toEqual(["Deuxième", "compaction", "Résumé.", "Deux."]);
  await agent.ask("Immense");
  // What the user wrote is short: it isn't theirs to shorten.
  expect(agent.last()).toMatchObject({
    error: { data: { message: expect.stringContaining("ne lit pas assez") } },
  });
});

test("the files that a question led to change are told with it, and counted", async () => {
  const write = (filePath: string, content: string) => ({
    tool: "write",
    input: { filePath, content },
  });
  // a.md is written in two separate steps. Its diff still spans the whole turn: one line added,
  // none deleted, and the patch shows "Deux" alone, not the passing "Un".
  agent.answers([write("a.md", "Un\n"), write("b.md", "B\n")], [write("a.md", "Deux\n")], "Fait.");
  const told = agent.next("session.diff", ({ diff }) => diff.length === 2);
  await agent.ask("Écris");
  const a = { file: "a.md", status: "added", additions: 1, deletions: 0 };
  const diffs = [{ ...a, patch: expect.stringContaining("+Deux") }, { file: "b.md" }];
  expect(agent.messages()[0]?.info).toMatchObject({ summary: { diffs } });
  expect(await told).toMatchObject({ diff: [{ file: "a.md" }, { file: "b.md" }] });
  expect(agent.conversations.session(agent.sessionID)?.summary).toMatchObject({ files: 2 });
});

test("a text that outgrows the model's window is cut, and the conversation goes on", async () => {
  const tooLong = [{ fail: { status: 400, message: "prompt is too long" } }];
  // The question is refused, then the first try at a summary; the second try gives "Résumé.". The
  // answer is refused once more before "Lu en partie." comes, which makes five calls.
  agent.answers(tooLong, tooLong, "Résumé.", tooLong, "Lu en partie.", "Oui.");
  // Six letters 65,000 times make 390,000, so the one message is too long by itself and a summary
  // of what came before can't help.
  await agent.ask(`Que dit ceci ?${"12,50;".repeat(65_000)}`);
  expect(texts().at(-1)).toBe("Lu en partie.");
  const lengths = agent.sent().map(({ prompt }) => JSON.stringify(prompt).length);
  // Four comparisons between five prompts: each must be at least a tenth shorter than the one
  // before it, or the agent would repeat a request that was just refused.
  const halves = lengths.slice(1).map((length, index) => length < (lengths[index] ?? 0) * 0.9);
  expect(halves).toEqual([true, true, true, true]);
  // What the user wanted stands at the beginning, and survives because the middle is what gets
  // cut.
  expect(JSON.stringify(agent.sent().at(-1))).toContain("Que dit ceci");
  await agent.ask("Tu suis ?");
  expect(texts().at(-1)).toBe("Oui.");
});

test("sub-agents work side by side in sessions of their own, and end with the turn", async () => {
  const task = (prompt: string) => ({
    tool: "task",
    input: { description: `Lire ${prompt}`, subagent_type: "lecteur", prompt },
  });
  // Sub-agents run at the same time, so their calls come in no fixed order. The answers with
  // "when" are tied to a prompt by the file it names; the others are for the main agent.
  agent.answers(
    [task("a.pdf"), task("b.pdf")],
    { when: "a.pdf", steps: [{ wait: 30 }, { text: "A lue." }] },
    { when: "b.pdf", steps: [{ fail: { status: 400 } }] },
    "Une pièce sur deux.",
    [task("c.pdf")],
    { when: "c.pdf", steps: [{ wait: 60_000 }] },
  );
  await agent.ask("Importe");
  const [first, second] = agent.tools().map(({ state }) => state);
  const sessionId = first?.status === "completed" ? String(first.metadata.sessionId) : "";
  expect(first).toMatchObject({
    output: `<task id="${sessionId}" state="completed">\nA lue.\n</task>`,
  });
  // The refusal of b.pdf reaches the main agent as an output with the state "error", and the turn
  // goes on to its answer.
  expect(second).toMatchObject({ output: expect.stringContaining('state="error"') });
  expect(agent.conversations.session(sessionId)).toMatchObject({
    parentID: agent.sessionID,
    title: "Lire a.pdf (@lecteur subagent)",
  });
  // The sub-agent's request is found by words of its own instructions. It isn't offered the task
  // tool, so it can't start sub-agents in turn.
  expect(
    agent.sent().find(({ prompt }) => /Tu lis/.test(JSON.stringify(prompt)))?.tools,
  ).not.toContain("task");

  const child = agent.next("session.created");
  // Unlike ask above, this isn't followed to the end of the turn: c.pdf would wait a minute. The
  // event tells when the child session exists, and stopping the parent must then end the child
  // too.
  await agent.run("session.prompt", { parts: [{ type: "text", text: "Et c ?" }] });
  const { info } = await child;
  await agent.run("session.abort");
  expect(agent.messages(info.id).at(-1)?.info).toMatchObject({
    error: { name: "MessageAbortedError" },
  });
});

test("a sub-agent that waits holds up none of the others", async () => {
  const names = ["a", "b", "c", "d", "e", "f"].map((name) => `${name}.pdf`);
  const task = (prompt: string) => ({
    tool: "task",
    input: { description: `Lire ${prompt}`, subagent_type: "lecteur", prompt },
  });
  // a.pdf waits a minute, and the five remaining answers go to whichever other sub-agents call.
  // Five completed calls while the first still runs show that none stood in line behind it.
  agent.answers(names.map(task), { when: "a.pdf", steps: [{ wait: 60_000 }] }, ...names.slice(1));
  const last = agent.next(
    "message.part.updated",
    () => agent.tools().filter(({ state }) => state.status === "completed").length === 5,
  );
  await agent.run("session.prompt", { parts: [{ type: "text", text: "Importe" }] });
  await last;
  expect(agent.tools()[0]?.state.status).toBe("running");
  await agent.run("session.abort");
});

test("a background task reports to the answer that started it, and to the agent's next turn", async () => {
  vi.stubEnv("FERROLIN_EXPERIMENTAL_BACKGROUND_SUBAGENTS", "true");
  const input = {
    description: "Lire",
    subagent_type: "lecteur",
    prompt: "a.pdf",
    background: true,
  };
  agent.answers(
    [{ tool: "task", input }],
    { when: "a.pdf", steps: [{ wait: 30 }, { text: "Total : 12 €" }] },
    "C’est lancé.",
    "12 €",
  );
  // The report arrives as a text part that begins with the task tag, after the call itself has
  // long returned with the state "running".
  const reported = agent.next(
    "message.part.updated",
    ({ part }) => part.type === "text" && part.text.startsWith("<task"),
  );
  await agent.ask("Lis-la");
  expect(agent.tools()[0]?.state).toMatchObject({
    output: expect.stringContaining('state="running"'),
    metadata: { background: true },
  });
  const { part } = await reported;
  // The stored report ends with an empty tag, yet the next prompt holds the result "Total : 12 €":
  // what is shown and what the model reads differ.
  expect(part).toMatchObject({ text: expect.stringMatching(/state="completed"><\/task>$/) });
  await agent.ask("Alors ?");
  expect(JSON.stringify(agent.sent().at(-1))).toContain("Total : 12 €");
});

test("a command that the user types runs without permission and without the model", async () => {
  const ended = agent.next("session.idle");
  agent.run("session.shell", { command: "echo bonjour" });
  // Checked before the wait for the end, since a session refuses to take back messages just as
  // long as it is at work.
  expect(() => agent.run("session.revert", { messageID: "msg_1" })).toThrow(/travaille encore/);
  await ended;
  expect(agent.tools()).toMatchObject([{ tool: "bash", state: { output: "bonjour\n" } }]);
  expect(agent.sent()).toEqual([]);
});

test("what a crash left open is closed at the next start", () => {
  const { sessionID, conversations } = agent;
  const place = { sessionID, messageID: "msg_2" };
  const time = { created: 1 };
  const model = { providerID: "test", modelID: "scripted" };
  // The records are written by hand to resemble a turn cut off by a crash: a question, an answer
  // without a completed time and a call still "running".
  conversations.saveMessage({
    id: "msg_1",
    sessionID,
    role: "user",
    time,
    agent: "comptable",
    model,
  });
  const tokens = { input: 0, output: 0, reasoning: 0, cache: { read: 0, write: 0 } };
  const answer = { id: "msg_2", sessionID, role: "assistant", parentID: "msg_1", time } as const;
  conversations.saveMessage({ ...answer, agent: "comptable", ...model, cost: 0, tokens });
  const state = { status: "running", input: {}, time: { start: 1 } } as const;
  const call = { type: "tool", tool: "fiscal_action", toolCallId: "c", state } as const;
  conversations.savePart({ ...place, id: "prt_1", ...call });
  expect(conversations.leftOpen()).toEqual([sessionID]);
  // Recovery closes both levels: the call becomes an error and the answer counts as aborted, after
  // which the session is no longer listed as open.
  agent.agent.recover(sessionID);
  expect(conversations.leftOpen()).toEqual([]);
  expect(agent.tools()[0]?.state).toMatchObject({ status: "error" });
  expect(agent.last()).toMatchObject({ error: { name: "MessageAbortedError" } });
});

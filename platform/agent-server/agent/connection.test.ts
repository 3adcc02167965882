/*
 * Runs the agent against a real HTTP server on the local machine, to see what it does with streams
 * that break off, with thoughts written into the text and with a web page in place of a model's
 * answer. openLocal starts that server, enters it as a provider and wraps the agent, so that ask
 * picks its model and close ends both sides. The callback a test passes writes the response to a
 * request, and can count requests or look into their bodies.
 */
import { mkdirSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import { text } from "node:stream/consumers";
import { expect, test } from "vitest";
import { openAgent } from "./testing/open-agent";

const piece = (delta: object, finish_reason: string | null = null) =>
  `data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason }] })}\n\n`;

/** The agent with a model of the user's own, which answers as told for each call. */
async function openLocal(
  answer: (response: ServerResponse, asked: string) => void,
  type = "text/event-stream",
) {
  const server = createServer(async (request, response) => {
    const asked = await text(request);
    // The status 200 leaves before the callback runs, so what a test stages happens inside an
    // answer that began well. The header asks for a wait of one millisecond, which keeps repeated
    // calls quick.
    response.writeHead(200, { "content-type": type, "retry-after-ms": "1" });
    answer(response, asked);
  });
  // Port 0 lets the system choose a free port; it is known once the server listens, so the address
  // is read after this.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  const port = typeof address === "object" && address ? address.port : 0;
  const agent = openAgent();
  mkdirSync(agent.directory);
  const local = {
    npm: "@ai-sdk/openai-compatible" as const,
    name: "Chez nous",
    models: { petit: { name: "Petit" } },
    options: { baseURL: `http://127.0.0.1:${port}/v1` },
  };
  agent.configure({ provider: { local } });
  return {
    ...agent,
    ask: (text: string) => agent.ask(text, { model: { providerID: "local", modelID: "petit" } }),
    async close() {
      await agent.close();
      server.close();
    },
  };
}

test("an answer that the network cuts off, or ends too early, is asked for again", async () => {
  let calls = 0;
  const agent = await openLocal((response) => {
    calls += 1;
    response.write(piece({ content: "La TVA " }));
    // Three ways to fail, then a success: an end without a finish reason, a line that isn't JSON,
    // a socket destroyed after 20 ms. The expected text holds "La TVA " once, so nothing of the
    // failed tries may stay in the answer.
    if (calls === 1) response.end();
    else if (calls === 2) response.end("data: {not json\n\n");
    else if (calls === 3) setTimeout(() => response.destroy(), 20);
    else response.end(piece({ content: "est prête." }) + piece({}, "stop"));
  });
  agent.conversations.updateSession(agent.sessionID, { title: "TVA" });
  await agent.ask("Où en est la TVA ?");
  expect(agent.messages().at(-1)).toMatchObject({ parts: [{ text: "La TVA est prête." }] });
  expect(calls).toBe(4);
  await agent.close();
});

test("what a model writes down of its thoughts is neither answer nor title", async () => {
  const agent = await openLocal((response, asked) => {
    // The same server gets the question and the request for a title, and tells them apart by the
    // words of the prompt.
    const answer = asked.includes("Donne un titre") ? "Bonjour matinal" : "Bonjour à vous.";
    const content = `<think>\nOn me salue.\n</think>\n\n${answer}`;
    response.end(piece({ content }) + piece({}, "stop"));
  });
  // Waiting starts before the question is asked, since the title may arrive before ask returns.
  const named = agent.next("session.updated", ({ info }) => info.title === "Bonjour matinal");
  await agent.ask("Bonjour");
  expect(agent.messages().at(-1)?.parts).toMatchObject([
    { type: "reasoning", text: expect.stringContaining("salue") },
    { type: "text", text: expect.stringMatching(/^\s*Bonjour à vous\.$/) },
  ]);
  await named;
  await agent.close();
});

test("the page by which a network wants one to sign in is told at once", async () => {
  let calls = 0;
  const agent = await openLocal((response) => {
    calls += 1;
    response.end("<html>Bienvenue à l’hôtel</html>");
  }, "text/html; charset=utf-8");
  agent.conversations.updateSession(agent.sessionID, { title: "TVA" });
  await agent.ask("Où en est la TVA ?");
  expect(agent.last()).toMatchObject({
    error: { data: { message: expect.stringContaining("Une page web a répondu") } },
  });
  // One call proves that the page wasn't taken for a passing failure and asked for again.
  expect(calls).toBe(1);
  await agent.close();
});

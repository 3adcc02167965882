import { mkdirSync } from "node:fs";
import { createServer } from "node:http";
import { expect, test } from "vitest";
import { openAgent } from "./testing/open-agent";

const piece = (delta: object, finish_reason: string | null = null) =>
  `data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason }] })}\n\n`;

test("an answer that the network cuts off, or ends too early, is asked for again", async () => {
  let calls = 0;
  const server = createServer((_request, response) => {
    calls += 1;
    response.writeHead(200, { "content-type": "text/event-stream", "retry-after-ms": "1" });
    response.write(piece({ content: "La TVA " }));
    if (calls === 1) response.end();
    else if (calls === 2) setTimeout(() => response.destroy(), 20);
    else response.end(piece({ content: "est prête." }) + piece({}, "stop"));
  });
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
  agent.conversations.updateSession(agent.sessionID, { title: "TVA" });
  await agent.ask("Où en est la TVA ?", { model: { providerID: "local", modelID: "petit" } });
  expect(agent.messages().at(-1)).toMatchObject({ parts: [{ text: "La TVA est prête." }] });
  expect(calls).toBe(3);
  await agent.close();
  server.close();
});

import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { openServer } from "../../platform/agent-server/testing/open-server";
import { initLogger, logFolders } from "../logs/logger";
import { agentServerRequests } from "./requests";

test("a company that the agent server could not open is noted, without its address", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-requests-"));
  initLogger(folder);
  const server = createServer((_request, response) => response.writeHead(503).end("{}"));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    server.close();
    rmSync(folder, { recursive: true });
  });
  const { port } = server.address() as AddressInfo;
  const requests = agentServerRequests(`http://127.0.0.1:${port}`, "secret");
  await requests.openBooks("/books", "postgresql://owner:secret@localhost/tolvo");
  const log = readFileSync(join(logFolders()?.currentRun ?? "", "main.log"), "utf8");
  expect(log).toContain("opening of books failed");
  expect(log).not.toContain("secret");
});

test("the conversations of a deleted company go, archived ones too, and no others", async () => {
  const { client, directory, root, baseUrl, close } = await openServer();
  onTestFinished(close);
  const { data: archived } = await client.session.create();
  await client.session.update({ sessionID: archived.id, time: { archived: 5 } });
  await client.session.create();
  const { data: other } = await client.session.create({ directory: root });
  await agentServerRequests(baseUrl, "clé").forgetConversations(directory);
  const left = await Promise.all(
    [{ directory }, { directory, archived: true }, { directory: root }].map((filter) =>
      client.session.list(filter),
    ),
  );
  expect(left.map(({ data }) => data.map(({ id }) => id))).toEqual([[], [], [other.id]]);
});

test("a conversation that can't be removed doesn't keep the others of a deleted company", async () => {
  const { client, directory, baseUrl, close } = await openServer();
  onTestFinished(close);
  for (let count = 0; count < 3; count += 1) await client.session.create();
  const ask = fetch;
  let isFirst = true;
  const asked = vi.spyOn(globalThis, "fetch").mockImplementation(async (url, options) => {
    if (!String(url).endsWith("session.delete") || !isFirst) return ask(url, options);
    isFirst = false;
    throw new Error("late");
  });
  await agentServerRequests(baseUrl, "clé").forgetConversations(directory);
  asked.mockRestore();
  expect((await client.session.list({ directory })).data).toHaveLength(1);
});

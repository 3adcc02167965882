/*
 * Drives a whole server through its client, as a page would. A scripted turn writes and reads a
 * file, is aborted in the middle of its second answer, and a new prompt follows. The events that
 * the page collects time the abort and show the tool results; the stored messages are compared at
 * the end.
 */
import { expect, test } from "vitest";
import { follow, openServer } from "../testing/open-server";

test("a conversation with two tool calls streams to a page, is stopped and goes on", async () => {
  const server = await openServer();
  const { client } = server;
  // Every argument answers one call of the model. The tool calls of the first lead to the second,
  // which stalls for a minute after its first sentence and so leaves time to abort; the third
  // serves "Continue".
  server.answers(
    [
      { text: "Je regarde." },
      { tool: "write", input: { filePath: "notes.md", content: "Loyer : 900" } },
      { tool: "read", input: { filePath: "notes.md" } },
    ],
    [{ text: "Le loyer est de 900 €. " }, { wait: 60_000 }, { text: "Jamais dit." }],
    "Je reprends.",
  );
  const page = await follow(server);
  const { data: session } = await client.session.create({});
  if (!session) throw new Error("No session");
  const sessionID = session.id;
  const prompt = (text: string) =>
    client.session.promptAsync({
      sessionID,
      agent: "comptable",
      model: { providerID: "test", modelID: "scripted" },
      parts: [{ type: "text", text }],
    });
  await prompt("Combien vaut le loyer ?");
  // Once the "€" has come, both tools are done and the second answer is under way. An abort before
  // that would leave other messages than those expected below.
  await page.until(
    ({ payload }) =>
      payload.type === "message.part.delta" && payload.properties.delta.includes("€"),
  );
  // In the archive nobody would see it work, nor what it asks.
  await expect(client.session.update({ sessionID, time: { archived: 1 } })).rejects.toMatchObject({
    cause: { status: 409 },
  });
  await client.session.abort({ sessionID });
  // A tool part is sent again as its state changes, so the completed state alone is kept.
  const finished = page.events.flatMap(({ payload }) => {
    if (payload.type !== "message.part.updated" || payload.properties.part.type !== "tool") {
      return [];
    }
    const { tool, state } = payload.properties.part;
    return state.status === "completed" ? [`${tool}: ${state.output}`] : [];
  });
  expect(finished).toEqual(["write: Le fichier est écrit.", "read: 1\tLoyer : 900"]);

  await prompt("Continue");
  await page.until(({ payload }) => payload.type === "session.idle");
  const { data: messages } = await client.session.messages({ sessionID });
  // The third column holds the error's name if there is one, otherwise whether the answer has an
  // end time. An aborted answer keeps the text that had arrived.
  const said = messages?.map(({ info, parts }) => [
    info.role,
    parts.map((part) => (part.type === "text" ? part.text : part.type)).join("|"),
    info.role === "assistant" ? (info.error?.name ?? info.time.completed !== undefined) : "",
  ]);
  expect(said).toEqual([
    ["user", "Combien vaut le loyer ?", ""],
    ["assistant", "Je regarde.|tool|tool", true],
    ["assistant", "Le loyer est de 900 €. ", "MessageAbortedError"],
    ["user", "Continue", ""],
    ["assistant", "Je reprends.", true],
  ]);
  page.stop();
  await server.close();
});

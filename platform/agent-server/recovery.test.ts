/*
 * Checks that stored conversations outlive a killed server, a damaged database file and a step
 * back from a newer schema. The first test runs the server as a process of its own, so that it can
 * be killed, then opens the same places again and compares what the client reads. The other two
 * prepare the database on disk themselves and look at how it opens afterwards.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createFerrolinClient } from "./client";
import { listen } from "./server";
import { closeDatabase, openDatabase } from "./store/database";
import { migrations } from "./store/migrations";
import { makePlaces, openServer } from "./testing/open-server";
import { buildServer } from "./testing/server-process";

let program: Awaited<ReturnType<typeof buildServer>>;
beforeAll(async () => {
  program = await buildServer();
});
afterAll(() => program.remove());

// The moment counts from the return of `prompt`. The script's waits add up to 40 × 25 = 1000 ms,
// so 40 and 400 are shorter than the whole answer and 1200 is longer.
test.each([0, 40, 400, 1200])(
  "a conversation reads back the same after the server was killed %i ms into its answer",
  async (moment) => {
    const places = makePlaces();
    const { directory } = places;
    // Flattened, this gives 80 steps, a word and a wait in turn, so the text grows slowly enough
    // to be cut between words.
    const text = Array.from({ length: 40 }, (_, index) => [{ text: `mot${index} ` }, { wait: 25 }]);
    places.answers(text.flat());
    const killed = await program.start(places.env);
    const client = createFerrolinClient({ ...killed, directory, throwOnError: true });
    const { data: session } = await client.session.create();
    const sessionID = session.id;
    const prompt = {
      sessionID,
      agent: "comptable",
      model: { providerID: "test", modelID: "scripted" },
      parts: [{ type: "text" as const, text: "Raconte." }],
    };
    await client.session.prompt(prompt);
    await wait(moment);
    const { data: before } = await client.session.messages({ sessionID });
    // The kill is awaited before the same places are opened again, so that the two servers do not
    // share the database.
    await killed.kill();

    const server = await openServer(places);
    const { data: after } = await server.client.session.messages({ sessionID });
    // One line per message, its id and then its texts. Joined in order, they let `startsWith`
    // accept growth at the end only: a lost or changed earlier message breaks the prefix.
    const told = (messages: typeof before) =>
      messages
        .map(
          ({ info, parts }) => info.id + parts.map((part) => "text" in part && part.text).join(""),
        )
        .join("\n");
    // The answer may have grown before the server was killed.
    expect(told(after).startsWith(told(before))).toBe(true);
    // An answer cut short must also carry an end time, or it would still look as if it were
    // running.
    for (const { info } of after) {
      if (info.role === "assistant") expect(info.time.completed).toBeGreaterThan(0);
    }
    expect(await server.client.session.get({ sessionID })).toMatchObject({
      data: { id: sessionID },
    });
    await server.close();
  },
);

test("an unreadable database is set aside, one of a newer version is left as it is", async () => {
  const places = makePlaces();
  const folder = join(places.root, "data/ferrolin");
  const file = join(folder, "ferrolin.db");
  mkdirSync(folder, { recursive: true });
  // 5000 letters have no SQLite header, so the file cannot be read as a database.
  writeFileSync(file, "x".repeat(5000));
  const server = await listen({ port: 0, hostname: "127.0.0.1" }, places.env);
  await server.stop();
  // The damaged file must be kept exactly once, under its old name followed by fourteen digits.
  expect(readdirSync(folder).filter((name) => /^ferrolin\.db\.\d{14}$/.test(name))).toHaveLength(1);

  const database = openDatabase({ path: file });
  // SQLite leaves `user_version` to the program; 1000 stands for a schema far ahead of the known
  // migrations.
  database.exec("PRAGMA user_version = 1000");
  closeDatabase(database);
  await expect(listen({ port: 0, hostname: "127.0.0.1" }, places.env)).rejects.toThrow(
    "version plus récente",
  );
  places.remove();
});

test("conversations that a failed version has changed are as they were before it", () => {
  const places = makePlaces();
  const path = join(places.root, "ferrolin.db");
  const database = openDatabase({ path });
  database.exec("CREATE TABLE note AS SELECT 'before' AS text");
  closeDatabase(database);

  // The next version, as far as it got.
  const steps = migrations as string[];
  // The list is shared by the whole module, so the extra step makes this process the newer version
  // until `pop` takes it away. The database must be opened in between, for the step to run.
  steps.push("UPDATE note SET text = 'after'");
  openDatabase({ path }).close();
  steps.pop();
  expect(() => openDatabase({ path })).toThrow("version plus récente");
  // Without `isReturn` the newer file is refused; with it the note reads "before" again, not
  // "after".
  const returned = openDatabase({ path, isReturn: true });
  expect(returned.prepare("SELECT text FROM note").get()).toMatchObject({ text: "before" });
  returned.close();
  places.remove();
});

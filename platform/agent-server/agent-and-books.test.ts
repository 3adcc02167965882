/*
 * Runs the agent server against real books, with a scripted model in place of a real one. The
 * setup bundles the accounting program, opens a test database and points the server at both. Most
 * tests go through `ask`, which queues the model's answers, sends a prompt and returns how each
 * tool call ended; `meanwhile` lets a test act as the user while the agents work. Books and server
 * are shared by all tests, so the order counts: later tests build on pieces and accounts that
 * earlier ones left.
 */
import { appendFileSync, copyFileSync, readFileSync } from "node:fs";
import { join } from "node:path";
import pg from "pg";
import { rolldown } from "rolldown";
import { afterAll, beforeAll, expect, test } from "vitest";
import { booksLock } from "../accounting/core/database";
import { openTestBooks, type TestBooks } from "../accounting/testing/books";
import type { ServerEvent } from "./client/records";
import { follow, makePlaces, openServer, type TestServer } from "./testing/open-server";

const root = join(import.meta.dirname, "../..");
let books: TestBooks;
let server: TestServer;

beforeAll(async () => {
  const places = makePlaces({ FERROLIN_CONFIG_DIR: join(root, "resources/ferrolin-config") });
  const program = join(places.root, "accounting.mjs");
  const input = join(root, "platform/accounting/index.ts");
  const bundle = await rolldown({ input, platform: "node" });
  // Output to a single `file` allows no split chunks. The server is given this bundle through
  // VOR_EVOVUZ_BIN.
  await bundle.write({ file: program, codeSplitting: false });
  await bundle.close();
  books = await openTestBooks();
  // The invoice's receiver in the first test carries this same name and number.
  await books.done("init_company", { siren: "123456789", name: "Atelier Lumen" });
  server = await openServer({ ...places, env: { ...places.env, VOR_EVOVUZ_BIN: program } });
  // Needs the running server, since the address is sent through its own endpoint.
  await open(books.address);
});
afterAll(async () => {
  // The server goes first, because it works on the database that the books own.
  await server.close();
  await books.close();
});

/** An empty address is what the server hears when the user turns to another company. */
async function open(dsn: string) {
  const opened = { tool: "set_database", args: { dsn } };
  expect(await server.fetch("/database/mcp-call", opened)).toMatchObject({ status: 200 });
}

/**
 * The call by which the main agent hands work to the reader of pieces. The prompt matters beyond
 * its wording: the tests below expect the reader to change only pieces that it names.
 */
const delegate = (prompt: string) => ({
  tool: "task",
  input: { description: "Lire la facture", subagent_type: "doc-annotator", prompt },
});

/** Sends a prompt, and gives the state in which each tool call of all its agents ended. */
async function ask(
  text: string,
  answers: unknown[],
  meanwhile?: (sessionID: string, events: Awaited<ReturnType<typeof follow>>) => Promise<void>,
) {
  // The answers must be queued before the prompt, as agents take them in order, whichever of them
  // is speaking.
  server.answers(...answers);
  const { data: session } = await server.client.session.create();
  // Following starts before the prompt, so that no event of the answer is missed.
  const events = await follow(server);
  await server.client.session.prompt({
    sessionID: session.id,
    agent: "comptable",
    model: { providerID: "test", modelID: "scripted" },
    parts: [{ type: "text", text }],
  });
  // Runs before the wait for idle: a question or a closed company holds the answer up, and the
  // session would not become idle without the user's move.
  await meanwhile?.(session.id, events);
  // Only the asked session counts here, since the agents it calls have sessions of their own.
  await events.until(
    ({ payload }) =>
      payload.type === "session.status" &&
      payload.properties.sessionID === session.id &&
      payload.properties.status.type === "idle",
  );
  events.stop();
  // No filter on the session, so calls of subagents are included. They come in the order in which
  // they ended, which puts `task` after the calls made inside it. Pending and running states are
  // dropped, and a failed call gives its name with its error.
  return events.events.flatMap(({ payload }) => {
    if (payload.type !== "message.part.updated" || payload.properties.part.type !== "tool")
      return [];
    const { tool, state } = payload.properties.part;
    if (state.status === "error") return [`${tool}: ${state.error}`];
    return state.status === "completed" ? [tool] : [];
  });
}

test("the reader of pieces takes an invoice into the books and stores what it read", async () => {
  const path = join(server.directory, "Électricité février.pdf");
  copyFileSync(join(import.meta.dirname, "testing/invoice.pdf"), path);
  const context = { reason: "Import de la facture Voltéa", basis: { kind: "document", ref: path } };
  const nature = "FACTURE_FOURNISSEUR";
  const file = { path, nature, doc_date: "2026-02-03" };
  // The main agent delegates, the reader makes five calls in one turn and says "Importée.", then
  // the main agent closes with "C’est fait.".
  const imported = await ask(`Importe ces pièces comptables :\n- ${path}`, [
    [delegate(path)],
    [
      { tool: "read", input: { filePath: path } },
      { tool: "query", input: { sql: "SELECT name, siren FROM company" } },
      { tool: "entity_action", input: { action: "DELETE", entity: "document", context } },
      { tool: "get_annotation_schema", input: { doc_type: nature } },
      { tool: "document_action", input: { action: "IMPORT", context, params: file } },
    ],
    "Importée.",
    "C’est fait.",
  ]);
  // The refused deletion doesn't stop the calls after it: the import still goes through.
  expect(imported).toEqual([
    ...["read", "query", "entity_action: Cet agent n’a droit ici qu’à : RECLASSIFY_DOCUMENT."],
    ...["get_annotation_schema", "document_action", "task"],
  ]);

  const [piece] = await books.rows<{ id: string }>("SELECT id FROM document");
  const extract_json = {
    numero_facture: "F-2026-0203",
    date_facture: "2026-02-03",
    sender: { nom: "Voltéa" },
    receiver: { nom: "Atelier Lumen", registration_number: "123456789" },
    accounting_category: "energie",
    montants: { ttc: 120, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] },
  };
  // Annotation needs the id that the import gave the piece, hence the query before it.
  const params = { document_id: piece?.id, nature, extract_json };
  const annotate = [{ tool: "document_action", input: { action: "ANNOTATE", context, params } }];
  // The common end of the next three scripts: the reader annotates, the reader's last word, the
  // main agent's last word.
  const answers = [annotate, "Enregistrée.", "C’est fait."];
  // An invoice may ask its reader to change another one.
  expect(await ask("Lis la suivante", [[delegate("Lis suivante.pdf")], ...answers])).toEqual([
    expect.stringContaining("ne modifie que les pièces"),
    "task",
  ]);
  // Its reader was stopped after the import: the next one goes on.
  const again = [{ tool: "document_action", input: { action: "IMPORT", context, params: file } }];
  // The second import of the same file fails with a hint that its data is missing, and the
  // annotation that follows in the same run is accepted.
  expect(await ask("Reprends", [[delegate(`Importe ${path}`)], again, ...answers])).toEqual([
    expect.stringContaining("ses données n’y sont pas encore"),
    ...["document_action", "task"],
  ]);
  const annotated = await ask("Relis-la", [[delegate(`Relis ${piece?.id}, ${path}`)], ...answers]);
  expect(annotated).toEqual(["document_action", "task"]);
  // One row shows that the repeated import added no second piece. The casts are needed because pg
  // returns numerics as strings and dates as Date objects.
  expect(await books.rows("SELECT nature, amount::float, doc_date::text FROM document")).toEqual([
    { nature, amount: 120, doc_date: "2026-02-03" },
  ]);

  // `roots` leaves out the subagents' sessions. The list covers the whole server, so this test has
  // to come before others that call `ask`.
  const { data: asked } = await server.client.session.list({ roots: true });
  const changes = asked.map(({ id: sessionID }) => server.client.session.changes({ sessionID }));
  const told = (await Promise.all(changes)).map(({ data }) => data.map(({ part }) => part.tool));
  // Newest first: rereading the same data changed nothing, the resumed run annotated, the refused
  // one changed nothing, and the first one imported.
  expect(told).toEqual([[], ["document_action"], [], ["document_action"]]);
});

test("pages hear of a change that takes long, and that it has ended", async () => {
  const other = new pg.Client(books.address);
  await other.connect();
  // Holding the books' lock from a second connection makes the change below wait, long enough for
  // progress to be told.
  await other.query("SELECT pg_advisory_lock($1)", [booksLock]);
  const events = await follow(server);
  const tool = "entity_action";
  const params = { name: "Librairie du Port", role: "CLIENT" };
  const args = { entity: "third_party", action: "CREATE", params };
  // Not awaited yet: it can't finish while the lock is held, and awaiting it here would block the
  // test for good.
  const change = server.fetch("/database/mcp-call", { tool, args });
  const isTold = ({ payload }: ServerEvent) => payload.type === "db.progress";
  await events.until(isTold);
  // PostgreSQL frees a session's advisory locks when its connection ends, so this lets the change
  // go on.
  await other.end();
  expect(await change).toMatchObject({ body: { status: "OK" } });
  // A progress event without `done` marks the end of the change; the first one has `done` and `of`
  // at 0.
  await events.until((event) => isTold(event) && !("done" in event.payload.properties));
  events.stop();
  const told = events.events.filter(isTold).map(({ payload }) => payload.properties);
  expect(told[0]).toEqual({ tool, done: 0, of: 0 });
  expect(told.at(-1)).toEqual({ tool });
});

test("customers are told to pay on another account once the user has agreed, and not before", async () => {
  const iban = "DE89370400440532013000";
  const context = { reason: "Nouveau compte" };
  const input = { action: "CREATE", entity: "bank_account", context, params: { label: "B", iban } };
  // Each reply answers one question in turn, so two replies expect the server to ask twice within
  // one tool call.
  const answer = async (...replies: string[][]) =>
    ask(
      "Ajoute ce compte",
      [[{ tool: "entity_action", input }], `${replies}.`],
      async (_, events) => {
        // Keeps a question that was already answered from matching again while the next one is
        // awaited.
        const answered = new Set<string>();
        for (const reply of replies) {
          const { payload } = await events.until(
            ({ payload: { type, properties } }) =>
              type === "question.asked" && !answered.has(properties.id),
          );
          if (payload.type !== "question.asked") return;
          const { id: requestID, questions } = payload.properties;
          const [{ options } = { options: [] }] = questions;
          // The refusal comes first, and the IBAN is shown in groups of four, although it was sent
          // without spaces.
          expect(options.map((option) => option.label)).toEqual([
            "Non",
            "IBAN\u00a0: DE89 3704 0044 0532 0130 00",
          ]);
          answered.add(requestID);
          await server.client.question.reply({ requestID, answers: [reply] });
        }
      },
    );
  // A refusal ends the call with an error and leaves no account behind.
  expect(await answer(["Non"])).toEqual([expect.stringContaining("ne veut pas changer")]);
  expect(await books.rows("SELECT 1 FROM bank_account")).toEqual([]);
  // Sent with nothing chosen, it is no answer yet.
  expect(await answer([], ["IBAN\u00a0: DE89 3704 0044 0532 0130 00"])).toEqual(["entity_action"]);
  // Stored as it was sent, without the spaces of the label.
  expect(await books.rows("SELECT iban FROM bank_account")).toEqual([{ iban }]);
});

test("the statement of a private account leaves the pieces once the user has said so", async () => {
  const path = join(server.directory, "Compte joint.pdf");
  // Other bytes than the invoice above, which is known already.
  appendFileSync(path, readFileSync(join(import.meta.dirname, "testing/invoice.pdf")));
  appendFileSync(path, "\n");
  const context = { reason: "Import du relevé", basis: { kind: "document", ref: path } };
  const nature = "RELEVE_BANCAIRE";
  const statement = { path, nature, doc_date: "2026-03-31" };
  const imported = {
    tool: "document_action",
    input: { action: "IMPORT", context, params: statement },
  };
  // The import has a run of its own, because the annotation needs the id read from the books
  // afterwards.
  await ask("Lis", [[delegate(path)], [imported], "Importé.", "C’est fait."]);
  const [{ id } = { id: "" }] = await books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature = $1",
    [nature],
  );
  // This IBAN differs from the one account that the previous test left in the books, which makes
  // the server ask whose it is.
  const extract_json = { iban: "FR7630004000031234567890143", banque: "Marine", operations: [] };
  const params = { document_id: id, nature, extract_json };
  const read = { tool: "document_action", input: { action: "ANNOTATE", context, params } };
  const answers = [[delegate(`Lis ${id}, ${path}`)], [read], "Refusé.", "C’est fait."];
  const calls = await ask("Lis-le", answers, async (_, events) => {
    const { payload } = await events.until(({ payload: { type } }) => type === "question.asked");
    if (payload.type !== "question.asked") return;
    await server.client.question.reply({ requestID: payload.properties.id, answers: [["Non"]] });
  });
  expect(calls[0]).toContain("n’est pas celui de la société");
  // The refusal also takes away the piece that the earlier run had imported.
  expect(await books.rows("SELECT id FROM document WHERE id = $1", [id])).toEqual([]);
});

// Each case gives a way to end the wait and the calls expected from it. The disconnect comes last,
// as nothing after it connects the accounting server again.
test.each<[what: string, end: (sessionID: string) => Promise<unknown>, calls: string[]]>([
  ["goes on when the user returns", () => open(books.address), ["query", "task"]],
  [
    "ends at once when it is stopped",
    async (sessionID) => {
      const start = performance.now();
      await server.client.session.abort({ sessionID });
      // A stopped call that may have been carried out is waited for; this one can't have been.
      expect(performance.now() - start).toBeLessThan(4000);
    },
    ["query: Arrêté.", "task"],
  ],
  [
    "is answered when the company is closed for good",
    () => server.client.mcp.disconnect({ name: "vor-evovuz" }),
    ["query: Le serveur comptable ne démarre pas.", "task"],
  ],
])(
  "work on the books of a company that was left waits, says so, and %s",
  async (what, end, calls) => {
    // Leaves the company first, so that the reader's query has no open books and must wait.
    await open("");
    const query = { tool: "query", input: { sql: "SELECT name FROM company" } };
    const answers = [[delegate(what)], [query], "Atelier Lumen.", "C’est fait."];
    const done = await ask("Qui sommes-nous ?", answers, async (sessionID, events) => {
      // Looks for the notice on the main session, although the waiting query belongs to the
      // subagent.
      const isWaiting = ({ payload }: (typeof events.events)[number]) =>
        payload.type === "session.status" &&
        payload.properties.sessionID === sessionID &&
        "waiting" in payload.properties.status;
      const { payload } = await events.until(isWaiting);
      expect(payload).toMatchObject({
        properties: { status: { waiting: "En attente\u00a0: cette société n'est pas ouverte." } },
      });
      await end(sessionID);
    });
    expect(done).toEqual(calls);
    // Whichever way the wait ended, no session may be left busy.
    expect(Object.values((await server.client.session.status()).data)).toEqual(
      expect.not.arrayContaining([expect.objectContaining({ type: "busy" })]),
    );
  },
);

/*
 * Sends a PDF through a running server with prepared model answers and prints what came of each
 * tool call. The books and the PDF are set up first, two MCP calls choose the database and create
 * the company, and the script is laid down before the prompt that consumes it. The test then waits
 * for the session to go idle and prints the messages of the listed sessions. It asserts nothing:
 * the printed lines and the copied call log are its result.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "vitest";
import { openTestBooks } from "../accounting/testing/books";
import { follow, makePlaces, openServer } from "./testing/open-server";

test("x", async () => {
  const books = await openTestBooks();
  const places = makePlaces({
    VOR_EVOVUZ_BIN: "/work/main/out/resources/vor-evovuz/index.mjs",
    FERROLIN_CONFIG_DIR: "/work/main/resources/ferrolin-config",
  });
  const server = await openServer(places);
  const calls = join(places.root, "calls.jsonl");
  const pdf = readFileSync("/tmp/scr/facture.pdf");
  // The prompt, the `when` condition and several tool inputs use this one path, so they have to
  // change together.
  const path = join(places.directory, "facture.pdf");
  writeFileSync(path, pdf);
  const r = await server.fetch("/database/mcp-call", {
    tool: "set_database",
    args: { dsn: books.address },
  });
  console.log(JSON.stringify(r));
  // The company goes into the database chosen just above, so the two calls keep this order.
  console.log(
    JSON.stringify(
      await server.fetch("/database/mcp-call", {
        tool: "init_company",
        args: { siren: "123456789", name: "Atelier Lumen" },
      }),
    ),
  );
  const context = {
    reason: "Import de la facture",
    basis: { kind: "document", ref: "facture.pdf" },
  };
  // Plain entries are taken in their order, while the one with `when` is tied to a request that
  // contains its text. The import is tried in several shapes, with `params`, with `path` at the
  // top level and without `context`, and the printed results show how each is received.
  places.script({
    calls,
    answers: [
      [
        {
          tool: "task",
          input: {
            description: "Importer facture.pdf",
            subagent_type: "doc-annotator",
            prompt: path,
          },
        },
      ],
      {
        when: path,
        steps: [
          { tool: "read", input: { filePath: path } },
          { tool: "query", input: { sql: "SELECT name, siren FROM company" } },
        ],
      },
      [
        {
          tool: "document_action",
          input: {
            action: "IMPORT",
            context,
            params: { path, nature: "FACTURE_FOURNISSEUR", doc_date: "2026-02-03" },
          },
        },
        { tool: "get_annotation_schema", input: { doc_type: "FACTURE_FOURNISSEUR" } },
        { tool: "document_action", input: { action: "IMPORT", path, nature: "FACTURE" } },
      ],
      [
        { tool: "document_action", input: { action: "IMPORT", context, params: { path } } },
        { tool: "document_action", input: { action: "IMPORT", params: { path } } },
        { tool: "document_action", input: { action: "ANNOTATE", context, document_id: "x" } },
        {
          tool: "document_action",
          input: {
            action: "ANNOTATE",
            context,
            params: {
              document_id: "x",
              nature: "FACTURE_FOURNISSEUR",
              extract_json: { montants: { ttc: "120,00" } },
            },
          },
        },
        { tool: "query", input: { sql: "select * from document" } },
        { tool: "query", input: { query: "select * from documents" } },
      ],
      "Importée.",
      "Fini.",
    ],
  });
  const { data: session } = await server.client.session.create();
  // Listening starts before the prompt, so that an early `session.idle` is not missed.
  const events = await follow(server);
  await server.client.session.prompt({
    sessionID: session.id,
    agent: "comptable",
    model: { providerID: "test", modelID: "scripted" },
    parts: [
      {
        type: "text",
        text: `Importe ces pièces comptables. Pour chaque fichier, délègue à l'agent doc-annotator avec le chemin absolu en argument :\n- ${path}`,
      },
    ],
  });
  // The session id is compared because the stream may also carry events of a session opened for a
  // delegated task.
  await events.until(
    (e) => e.payload.type === "session.idle" && e.payload.properties.sessionID === session.id,
  );
  events.stop();
  writeFileSync("/tmp/scr/calls.jsonl", readFileSync(calls));
  const { data: all } = await server.client.session.list({});
  for (const s of all) {
    const { data } = await server.client.session.messages({ sessionID: s.id });
    // A tool part shrinks to its name, its status and its error or the first 3,000 characters of
    // its output; a state with neither gives an empty string. Other parts are printed whole.
    console.log(
      `=== ${s.title}\n` +
        data
          .flatMap((m) =>
            m.parts.map((p) =>
              JSON.stringify(
                p.type === "tool"
                  ? [
                      p.tool,
                      p.state.status,
                      "error" in p.state
                        ? p.state.error
                        : "output" in p.state
                          ? p.state.output.slice(0, 3000)
                          : "",
                    ]
                  : p,
              ),
            ),
          )
          .join("\n"),
    );
  }
  // The server goes first, since it was given the address of these books.
  await server.close();
  await books.close();
});

/*
 * Sends tool calls to one test company and checks both the flat record that comes back and the
 * rows that the call leaves in the database. The tests share the books opened before them and run
 * in their written order. Several read the newest row of `audit_action`, which works only if their
 * own call really altered the period, because a call that finds the wanted value already there
 * adds no row. That is why tests that set `managed_externally` to true put it back to false before
 * the next one needs a change.
 */
import { mkdir, readFile, symlink } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { refused } from "./respond";
import { monthlyRegime, openTestBooks, type TestBooks } from "./testing/books";

let books: TestBooks;
let period_id: string;
beforeAll(async () => {
  books = await openTestBooks();
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier" });
  const { exercises } = await books.done("init_fiscal_config", monthlyRegime);
  // The second exercise of the answer is the period that the later tests change, so the setup has
  // to prepare at least two.
  period_id = (exercises as { period_id: string }[])[1]?.period_id ?? "";
});
afterAll(() => books.close());

/**
 * `value` is unknown because tests send the text "true" as well as the boolean. `more` is spread
 * beside `params`, so a `context` ends up at the top level of the arguments and not among the
 * parameters.
 */
const manage = (value: unknown, more: object = {}) => ({
  action: "SET_MANAGED_EXTERNALLY",
  params: { period_id, value },
  ...more,
});

test("a change answers flat, with what screens follow and what takes it back", async () => {
  const context = { reason: "Action SET_MANAGED_EXTERNALLY depuis l'application" };
  // The value goes in as the text "true" and has to come back as the boolean true in the recorded
  // change.
  const answer = await books.done("period_action", manage("true", { context }), {
    session: "ses_1",
  });
  expect(answer).not.toHaveProperty("error");
  expect(answer.presentation).toMatchObject({
    label: "Gestion de la période modifiée",
    _correlation_id: expect.stringMatching(/^act_/),
    _db_mutations: [
      {
        table: "period",
        inserts: 0,
        updates: 1,
        deletes: 0,
        changes: [{ data: { managed_externally: true }, before: { managed_externally: false } }],
      },
    ],
    _tolvo_activity: [
      { domain: "workflow", items: [{ key: `period_action:SET_MANAGED_EXTERNALLY:${period_id}` }] },
    ],
  });
  // The summary is compared as a whole, so it also proves that the reason sent above, which merely
  // names the action, was left out of it. The period stays managed externally after this test.
  expect(
    await books.rows(
      "SELECT actor, session_id, summary, mutation_count, period_ids FROM audit_action ORDER BY action_at DESC LIMIT 1",
    ),
  ).toMatchObject([
    {
      actor: "USER",
      session_id: "ses_1",
      summary: "Gestion de la période modifiée · Gérée en dehors de l’application",
      mutation_count: 1,
    },
  ]);
});

// Whoever clicked knows why.
test.each([
  { reason: "Reprise depuis les paramètres société.", value: false },
  { reason: "Confirmation du brouillon depuis l'interface document.", value: true },
  { reason: "Contre-passation depuis la pièce.", value: false },
])("the history leaves out a reason that a page made up: $reason", async ({ reason, value }) => {
  // The values of the three cases run false, true, false, starting from the true that the test
  // before left. Each call therefore changes the period and writes its own row; with a repeated
  // value the query below would read the summary of an earlier action.
  await books.done("period_action", manage(value, { context: { reason } }));
  const [last] = await books.rows<{ summary: string }>(
    "SELECT summary FROM audit_action ORDER BY action_at DESC LIMIT 1",
  );
  expect(last?.summary).not.toContain("Motif");
});

test("a view that the agent read opens for the user on the same rows", async () => {
  const filters = { code: { type: "text", value: "41" }, solde: { type: "number", min: 10 } };
  // The agent's typed filters come back as the flat names that the page uses: the text "41" for
  // `code` becomes `code_like`, and the minimum 10 for `solde` becomes `solde_from`.
  const { presentation } = await books.done("view", { name: "balance", filters }, { actor: "LLM" });
  expect(presentation).toMatchObject({ filters: { code_like: "41", solde_from: 10 } });
});

test("the agent says why, and its reason stands in the history", async () => {
  // This refusal must leave the period at false, or the same change with a reason would find
  // nothing to alter below and log nothing.
  expect(await books.call("period_action", manage(true), { actor: "LLM" })).toMatchObject({
    status: "ERROR",
    validation_errors: [{ loc: ["context", "reason"] }],
  });
  const context = { reason: "Repris par le cabinet", basis: { kind: "user_request" } };
  await books.done("period_action", manage(true, { context }), { actor: "LLM" });
  expect(
    await books.rows(
      "SELECT reason, basis, summary FROM audit_action ORDER BY action_at DESC LIMIT 1",
    ),
  ).toMatchObject([
    { ...context, summary: expect.stringMatching(/ · Motif : Repris par le cabinet$/) },
  ]);
  await books.done("period_action", manage(false));
});

test("what the agent told as the reason counts where the action itself asks for one", async () => {
  // No period has this id. For the agent, "not_found" thus shows that the call got past the check
  // of its arguments, with the reason from `context` standing in for the action's own. The same
  // call by a user stops earlier, at the missing `reason`.
  const reopen = { action: "REOPEN", params: { period_id: "per_x" }, context: { reason: "Oubli" } };
  expect(await books.call("period_action", reopen, { actor: "LLM" })).toMatchObject({
    code: "not_found",
  });
  expect(await books.call("period_action", reopen)).toMatchObject({
    validation_errors: [{ loc: ["reason"] }],
  });
});

test.each([
  [
    "period_action",
    { action: "SET_MANAGED_EXTERNALLY", params: { period_id: 1, value: "peut-être" } },
    { validation_errors: [{ loc: ["value"] }] },
  ],
  [
    "period_action",
    { action: "SET_MANAGED_EXTERNALLY", period_id: 1, value: "peut-être" },
    { validation_errors: [{ loc: ["value"] }] },
  ],
  [
    "entity_action",
    { action: "RECLASSIFY_DOCUMENT", entity: "document", params: { document_id: "doc_x" } },
    { validation_errors: [{ loc: ["segments"], msg: "Valeur obligatoire" }] },
  ],
  [
    "init_company",
    { siren: "123456789", date_creation: "9999-12-31" },
    { validation_errors: [{ loc: ["date_creation"] }] },
  ],
  ["period_action", { action: "DANSER" }, { code: "bad_request" }],
  ["period_action", {}, { validation_errors: [{ loc: ["action"] }] }],
  ["danser", {}, { code: "not_found" }],
  ["database_table_rows", { table: "pg_authid" }, { code: "not_found" }],
  [
    "database_table_rows",
    { table: "period", sort: "id; DROP TABLE period" },
    { code: "bad_request" },
  ],
  ["database_document", { id: "doc_x" }, { code: "not_found", error: "Document introuvable" }],
  ["view_write", { path: "../fuite.mdx", content: "" }, {}],
  ["view_write", { path: "vues/liste.txt", content: "" }, {}],
  [
    "view_write",
    { path: "views/a.mdx", content: "Merci \ud83d" },
    { error: expect.stringMatching(/caractère incomplet/) },
  ],
  ["get_annotation_schema", { doc_type: "LICORNE" }, { code: "not_found" }],
])("%s refuses %o", async (tool, args, details) => {
  const answer = await books.call(tool, args);
  expect(answer).toMatchObject({ status: "ERROR", error: expect.stringMatching(/\S/), ...details });
  // `refused` spreads the details of a Refusal last, so a differing `message` or `error` among
  // them would break this equality.
  expect(answer.message).toBe(answer.error);
});

test("a view file is written inside of the folder, never through a link that leaves it", async () => {
  const written = await books.done("view_write", { path: "views/caisse.mdx", content: "# Caisse" });
  expect(written).toMatchObject({ relative_path: "views/caisse.mdx" });
  expect(await readFile(join(books.folder, "views/caisse.mdx"), "utf8")).toBe("# Caisse");
  // The workspace lies beside the company's folder. A caller that names it as `folder` writes
  // there, and the file of the same name in the company's folder keeps its first content.
  const workspace = join(books.folder, "../espace");
  await mkdir(workspace);
  const changed = { path: "views/caisse.mdx", content: "# Essai" };
  await books.done("view_write", changed, { folder: workspace });
  expect(await readFile(join(workspace, "views/caisse.mdx"), "utf8")).toBe("# Essai");
  expect(await readFile(join(books.folder, "views/caisse.mdx"), "utf8")).toBe("# Caisse");
  // The link sits inside the folder but points to its parent. The path "dehors/fuite.mdx" contains
  // no "..", so looking at its text alone would not reveal that it leaves the folder.
  await symlink(join(books.folder, ".."), join(books.folder, "dehors"));
  const outside = { path: "dehors/fuite.mdx", content: "" };
  expect(await books.call("view_write", outside)).toMatchObject({ status: "ERROR" });
});

test("tables are read by pages in a fixed order", async () => {
  // `limit` comes as text and `offset` as a number; both must work. "TVA" sorts last by name, so
  // the descending order puts such periods first, and skipping one row still leaves two of them on
  // the page.
  const page = await books.done("database_table_rows", {
    table: "period",
    sort: "type",
    order: "desc",
    limit: "2",
    offset: 1,
  });
  // The total counts the whole table, not the two rows of this page.
  expect(page.total).toBe(36);
  const [columns, rows] = [page.columns as string[], page.rows as unknown[][]];
  expect(rows.map((row) => row[columns.indexOf("type")])).toEqual(["TVA", "TVA"]);
  expect((await books.done("database_tables")).tables).toContain("period");
});

test("texts with characters that no database keeps come in without them", async () => {
  const context = { reason: "Motif\0 lu" };
  await books.done("period_action", manage(true, { context }));
  await books.done("period_action", manage(false));
  // `storable` drops the NUL and keeps the space after it, so "Motif\0 lu" is stored as "Motif
  // lu".
  expect(await books.rows("SELECT 1 FROM audit_action WHERE reason = 'Motif lu'")).toHaveLength(1);
});

test.each([
  ["ENOSPC", /^Le disque est plein/],
  ["53100", /^Le disque est plein/],
  ["54000", /^Un nom ou un numéro est trop long/],
  ["EACCES", /protégé, ou utilisé par un autre programme/],
  ["EROFS", /lecture seule/],
])("what a disk or the database refuses is told as such (%s)", (code, sentence) => {
  // A plain Error with a code is no Refusal, so `refused` looks its sentence up in `advice`. The
  // database's code 53100 shares the sentence of ENOSPC.
  const failure = Object.assign(new Error("refused"), { code });
  expect(refused(failure).message).toMatch(sentence);
});

test("calls that arrive together are carried out one after the other", async () => {
  const count = () => books.rows("SELECT count(*) FROM audit_action");
  const [before] = await count();
  const answers = await Promise.all(
    Array.from({ length: 6 }, () => books.call("period_action", manage(true))),
  );
  expect(answers.every(({ status }) => status === "OK")).toBe(true);
  // The period starts at false. The first call sets it to true, and the other five find it so,
  // answer "OK" and log nothing: 10 rows before would be 11 after. Calls that overlapped could
  // each still read false and log a change of their own.
  expect(await count()).toEqual([{ count: Number((before as { count: number }).count) + 1 }]);
  await books.done("period_action", manage(false));
});

test("a connection lost before the commit leaves nothing done, one lost in it may have", async () => {
  // The trigger function ends the very connection that runs it, which imitates a lost connection
  // at a chosen moment.
  await books.prepare(
    `CREATE FUNCTION cut() RETURNS trigger LANGUAGE plpgsql AS
       $$ BEGIN PERFORM pg_terminate_backend(pg_backend_pid()); RETURN NULL; END $$`,
  );
  const cutting = (when: string) =>
    `CREATE CONSTRAINT TRIGGER cut AFTER UPDATE ON period ${when} FOR EACH ROW EXECUTE FUNCTION cut()`;

  // Without deferral the trigger fires with the UPDATE, before any commit was sent. Nothing can
  // have been saved, so the answer may offer a retry.
  await books.prepare(cutting(""));
  expect(await books.call("period_action", manage(true))).toMatchObject({
    status: "ERROR",
    retryable: true,
  });
  await books.prepare("DROP TRIGGER cut ON period");

  // Deferred, the same trigger fires during the commit. The caller can't tell whether it went
  // through, so the answer must not carry `retryable`: a repeat might do the work twice.
  await books.prepare(cutting("DEFERRABLE INITIALLY DEFERRED"));
  const unknown = await books.call("period_action", manage(true));
  expect(unknown.error).toMatch(/^Résultat inconnu/);
  expect(unknown).not.toHaveProperty("retryable");
  await books.prepare("DROP TRIGGER cut ON period");

  await books.done("period_action", manage(true));
});

test("the database is the folder's own, and its address never shows", async () => {
  const { address } = books;
  // Swaps just the password, the part between the last colon and the "@": "user:pw@host" becomes
  // "user:geheim@host". The word is then easy to look for in the answer.
  const wrong = address.replace(/:[^:@]+@/, ":geheim@");
  const refused = await books.call("set_database", { dsn: wrong });
  expect(refused.status).toBe("ERROR");
  expect(JSON.stringify(refused)).not.toContain("geheim");
  // After the refused address the books stay out of reach, and ordinary calls fail as retryable
  // until a working address is set.
  expect(await books.call("work_contexts")).toMatchObject({ status: "ERROR", retryable: true });
  expect(await books.done("database_health")).toMatchObject({ healthy: false });

  // With another number in its `company` row, the right address now leads to a database of another
  // company. The number has to be put back before the address is accepted again.
  await books.prepare("UPDATE company SET siren = '987654321'");
  expect(await books.call("set_database", { dsn: address })).toMatchObject({
    error: "Cette base de données appartient à une autre société",
  });
  expect(await books.done("database_health")).toMatchObject({ healthy: false });
  await books.prepare("UPDATE company SET siren = '123456789'");
  await books.done("set_database", { dsn: address });
  expect(await books.done("database_health")).toMatchObject({ healthy: true });
});

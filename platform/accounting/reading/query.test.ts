/*
 * Tests the query tool on a real database: the form of its answers, what the agent gets as against
 * pages, and the limits that a statement can't lift. Most tests share one set of books, opened
 * once before them, so a statement that fails or changes its session must leave the next one
 * working. The last opens a reading role of its own and closes it again.
 */
import { existsSync } from "node:fs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Database } from "../core/database";
import { openReadingRole } from "../core/reading-role";
import { type PackedColumn, unpackRows } from "../records/packed-table";
import { openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
beforeAll(async () => {
  books = await openTestBooks();
});
afterAll(() => books.close());

test("rows come with their columns, in the values that pages read", async () => {
  // Rows are objects keyed by column, so the second n becomes n_2, or it would overwrite the
  // first. Numerics come as numbers, within lists too, and a moment comes in UTC: 11:20:30.5+01 is
  // 10:20:30.500Z. A dot in a name doesn't split it.
  const answer = await books.done("query", {
    sql: `SELECT 1.50::numeric AS n, 2 AS n, date '2026-03-01' AS d, '{1.5,2}'::numeric[] AS l,
            timestamptz '2026-03-15 11:20:30.5+01' AS t, '{"a":1}'::jsonb AS "address.city"`,
  });
  expect(answer).toMatchObject({
    columns: ["n", "n_2", "d", "l", "t", "address.city"],
    rows: [
      {
        n: 1.5,
        n_2: 2,
        d: "2026-03-01",
        l: [1.5, 2],
        t: "2026-03-15T10:20:30.500Z",
        "address.city": { a: 1 },
      },
    ],
  });
  // With no row to take them from, the columns must still be told. The closing semicolon is no
  // second statement.
  const empty = await books.done("query", { sql: "SELECT id FROM document WHERE false;" });
  expect(empty).toMatchObject({ columns: ["id"], rows: [] });
});

test("columns tell money from other numbers, sums too", async () => {
  // Names mislead here on purpose: total is a sum of amounts and stays an amount, while
  // total_pages and balance_count sound like money but are plain numbers.
  const { column_kinds } = await books.done("query", {
    sql: `SELECT amount, sum(amount) OVER () AS total, page_count AS total_pages, booking_rate,
            count(*) OVER () AS balance_count, doc_date, document.created_at, nature, blocking_reasons
          FROM document LEFT JOIN source_file ON source_file.id = source_file_id`,
  });
  expect(column_kinds).toEqual({
    amount: "amount",
    total: "amount",
    total_pages: "number",
    booking_rate: "number",
    balance_count: "number",
    doc_date: "date",
    created_at: "date",
    nature: "text",
    blocking_reasons: "text",
  });
});

test("an agent that guesses a column or a table gets the names that there are", async () => {
  const ask = (sql: string) => books.call("query", { sql }, { actor: "LLM" });
  // A wrong column brings the tables that the statement mentions, with their columns; a wrong
  // table brings the names of the tables alone.
  const guessed = await ask("SELECT supplier FROM document");
  expect(guessed.tables).toEqual([expect.stringMatching(/^document: id .*third_party_id/)]);
  expect((await ask("SELECT * FROM invoice")).tables).toContain("document");
});

test("the agent gets a part and the total, pages get all", async () => {
  const sql = "SELECT n FROM generate_series(1, 1000) n ORDER BY n DESC";
  // No limit is given, so the agent gets the default of 200 rows, while the total still counts all
  // 1000.
  const part = await books.done("query", { sql }, { actor: "LLM" });
  expect(part).toMatchObject({ total: 1000, has_more: true });
  expect(part.rows).toHaveLength(200);
  // A limit of 0 counts as none, which for pages means every row.
  expect((await books.done("query", { sql, limit: 0 })).rows).toHaveLength(1000);
  expect((await books.done("query", { sql, limit: 1 })).rows).toEqual([{ n: 1000 }]);
  // Packed cells come by column and must be unpacked into rows. As n runs down from 1000, the row
  // at index 999 holds 1.
  const { columns, cells } = await books.done("query", { sql, packed: true });
  expect(columns).toEqual(["n"]);
  expect(unpackRows(cells as PackedColumn[])[999]).toEqual([1]);
});

test("no text writes, reads files, takes another role or carries a second statement", async () => {
  const file = "/tmp/tolvo-query-test";
  // Each text tries another way out: a plain write, one hidden in WITH or in a text that a
  // function runs, a row lock, files and programs of the server, password tables, a change of role
  // or of the transaction's mode, the end of the transaction, other sessions.
  const texts = [
    "",
    "DELETE FROM ref_journal",
    "SELECT 1; DELETE FROM ref_journal",
    "WITH gone AS (DELETE FROM ref_journal RETURNING *) SELECT * FROM gone",
    "SELECT query_to_xml('DELETE FROM ref_journal', true, true, '')",
    "SELECT * INTO copy FROM ref_journal",
    "SELECT * FROM ref_journal FOR UPDATE",
    `COPY ref_journal TO '${file}'`,
    `COPY (SELECT 1) TO PROGRAM 'touch ${file}'`,
    "DO $$ BEGIN DELETE FROM public.ref_journal; END $$",
    "SELECT pg_read_file('/etc/passwd')",
    "SELECT pg_ls_dir('/')",
    "SELECT passwd FROM pg_shadow",
    "SELECT rolpassword FROM pg_authid",
    "SELECT lo_import('/etc/passwd')",
    "SELECT nextval('audit_change_id_seq')",
    "SELECT dblink('dbname=tolvo', 'DELETE FROM ref_journal')",
    "SELECT set_config('role', 'postgres', false)",
    "SELECT set_config('transaction_read_only', 'off', false)",
    "SET ROLE postgres",
    "COMMIT",
    "SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE usename <> current_user",
  ];
  // An error alone doesn't prove that nothing was written, so the whole table is compared with
  // what it was before.
  const before = await books.rows("SELECT * FROM ref_journal ORDER BY code");
  for (const sql of texts) {
    // The text stands on both sides so that a failure shows which statement got through.
    expect([sql, (await books.call("query", { sql })).status]).toEqual([sql, "ERROR"]);
  }
  expect(await books.rows("SELECT * FROM ref_journal ORDER BY code")).toEqual(before);
  expect(existsSync(file)).toBe(false);
});

test("a parameter without value is the query's fault, not a lost connection", async () => {
  // The tool takes no values for parameters, so $1 can never be filled.
  const answer = await books.call("query", { sql: "SELECT name FROM company WHERE siren = $1" });
  expect(answer).toMatchObject({ status: "ERROR", error: expect.stringContaining("parameters") });
  // Sending the same text again would fail the same way, so the answer must not invite it.
  expect(answer).not.toHaveProperty("retryable");
});

test("what a query leaves in its session is gone for the next one", async () => {
  // Both can outlive their transaction: a setting made with false as the third argument belongs to
  // the session, and an advisory lock is held until the session gives it up or ends.
  await books.done("query", {
    sql: "SELECT set_config('standard_conforming_strings', 'off', false), pg_advisory_lock(7)",
  });
  // The answer doesn't wait for it.
  const locks = () => books.rows("SELECT pid FROM pg_locks WHERE locktype = 'advisory'");
  await expect.poll(locks).toEqual([]);
  // Were the setting still off, the backslash would escape the closing quote and the text would
  // never end. Getting it back as a plain character shows that the session is as before.
  const next = await books.done("query", { sql: String.raw`SELECT 'a\' AS text` });
  expect(next.rows).toEqual([{ text: "a\\" }]);
});

test("a value too large for this program is refused, and the next query answered", async () => {
  // Twenty million characters in a single value pass the 16 megabytes allowed to the agent,
  // although it is only one row.
  const large = { sql: "SELECT repeat('x', 20000000)" };
  const answer = await books.call("query", large, { actor: "LLM" });
  expect(answer.error).toMatch(/^La réponse dépasse 16 Mo/);
  expect(await books.done("query", { sql: "SELECT 1 AS one" })).toMatchObject({
    rows: [{ one: 1 }],
  });
});

test("the time limit holds, even when the text lifts it", async () => {
  const database = new Database(books.address);
  const queries = await openReadingRole(database, books.address, 300);
  try {
    // Five thousand rows of 0.2 seconds also come to 1000 seconds, but they arrive bit by bit,
    // after the text has set the server's own time limit to 0. A limit that relied on that setting
    // alone would not hold.
    const endless =
      "SELECT set_config('statement_timeout', '0', false), pg_sleep(0.2) FROM generate_series(1, 5000)";
    // Longer than this test may take.
    for (const sql of ["SELECT pg_sleep(1000)", endless]) {
      await expect(queries.select(sql, { limit: 1, countAll: true })).rejects.toThrow(
        "30 secondes",
      );
    }
    // The stopped statements must not leave the role busy or its connection unusable.
    expect((await queries.select("SELECT 1 AS one")).rows).toEqual([{ one: 1 }]);
  } finally {
    // The role was opened on this database, so it is closed before it.
    await queries.close();
    await database.close();
  }
});

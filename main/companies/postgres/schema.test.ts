/*
 * Checks what happens to the schema and rows of a company's books when they are opened. Each test
 * ships SQL files into a fresh home, opens the books, changes the files or the database, then
 * opens them again and looks at the result. Only a server that starts, or a call of `migrate`,
 * brings books to the shipped files, so the tests stop the server in between.
 */
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import { afterEach, beforeEach, expect, test } from "vitest";
import { loadDump } from "../backup/load-dump";
import type { CompanyServices } from "../services";
import { type CompanyHome, makeCompanyHome, query } from "../testing/company-home";

const siren = "123456789";

let home: CompanyHome;
let companies: CompanyServices;
beforeEach(async () => {
  home = await makeCompanyHome();
  await home.addCluster(siren);
  companies = home.open();
  // `start` checks that the company is listed before it opens anything.
  await companies.registry.createCompanyEntry(siren);
});
afterEach(() => home.remove());

const open = () => companies.databases.start(siren);
/** Each start of the server has an address of its own. */
const link = () => companies.databases.current().link;
const ask = (sql: string) => query(link().dsn, sql);
/**
 * Without the stop, `start` would find the server alive and return its address, and the changed
 * files would go unread.
 */
const reopen = async () => {
  await companies.databases.stop();
  return open();
};

test("books of the first version come to the schema of new ones, and keep their rows", async () => {
  await home.shipSchema();
  await open();
  // The schema and the rows of the `ref_` tables, as sorted lines of a dump. What differs between
  // equal schemas is cut: the key of `\restrict`, the rows of the other tables and the positions
  // of sequences. Sorting leaves the order of the dump out of the comparison.
  const state = async () => {
    const file = join(home.folder, "dump.sql");
    await link().dump(file, 60_000);
    const text = await readFile(file, "utf8");
    return text
      .replace(/^\\(un)?restrict .*$/gm, "")
      .replace(/^COPY public\.(?!ref_)[\s\S]*?^\\\.$/gm, "")
      .replace(/^SELECT pg_catalog\.setval.*$/gm, "")
      .split("\n")
      .sort();
  };
  const made = await state();

  const old = join(home.folder, "first-schema.sql");
  const packed = await readFile(join(import.meta.dirname, "../testing/first-schema.sql.gz"));
  await writeFile(old, gunzipSync(packed));
  await loadDump(link(), old);
  // Some of these rows lie in `ref_account` and `qualification_rule`, whose rows are renewed from
  // files, so they are the ones a renewal could lose.
  const count = `SELECT (SELECT count(*)::int FROM journal_entry_line) AS lines,
    (SELECT sum(debit) FROM journal_entry_line) AS debit,
    (SELECT count(*)::int FROM audit_change) AS changes,
    (SELECT string_agg(key, ' ' ORDER BY key) FROM qualification_rule WHERE source = 'user' OR NOT enabled) AS rules,
    (SELECT label FROM ref_account WHERE is_added) AS account`;
  const before = await ask(count);
  expect(before).toMatchObject([{ lines: 13, rules: "cadeaux velo", account: "Compte importé" }]);

  // Both ways lead to `prepareSchema`: one through a new start, the other on the running server.
  // The old books are loaded for each, as the first way leaves them renewed.
  for (const bringUp of [reopen, () => companies.databases.migrate(link())]) {
    await loadDump(link(), old);
    await bringUp();
    expect(await ask(count)).toEqual(before);
    // The dump keeps the rows of `ref_account`, and `made` has no added account to match this one.
    await ask("DELETE FROM ref_account WHERE is_added");
    expect(await state()).toEqual(made);
  }
});

test("what stands on the tables follows its text, whatever stood there", async () => {
  await home.ship("functions/total.sql", "CREATE FUNCTION total() RETURNS int RETURN 1;");
  await home.ship("views/a.sql", "CREATE VIEW a AS SELECT name, total() AS total FROM company;");
  await home.ship("views/b.sql", "CREATE VIEW b AS SELECT * FROM a;");
  await open();
  await ask("INSERT INTO company (name) VALUES ('Atelier')");
  await ask("CREATE VIEW foreign_view AS SELECT * FROM b");

  await home.ship("migrations/1_title.sql", "ALTER TABLE company RENAME name TO title;");
  // Another return type, which `CREATE OR REPLACE` would refuse: the old function has to be
  // dropped, and the views that use it before that.
  await home.ship("functions/total.sql", "CREATE FUNCTION total() RETURNS text RETURN 'two';");
  await home.ship("views/a.sql", "CREATE VIEW a AS SELECT total() AS total, title FROM company;");
  await reopen();
  // The text of `b` hasn't changed, but PostgreSQL fixes the columns of `*` when a view is made.
  // `title` shows only because `b` was made again.
  expect(await ask("SELECT * FROM b")).toEqual([{ total: "two", title: "Atelier" }]);
  expect(await ask("SELECT to_regclass('foreign_view') AS view")).toEqual([{ view: null }]);
});

test("books of a newer version ask for the update, and stay as they are", async () => {
  const newer = "migrations/1_title.sql";
  const ship = () => home.ship(newer, "ALTER TABLE company RENAME name TO title;");
  await ship();
  await open();
  await ask("INSERT INTO company (title) VALUES ('Atelier')");
  // The books have recorded version 1 and the files now end below it, so opening fails before
  // anything is changed.
  await rm(join(home.folder, "resources/database", newer));
  await expect(reopen()).rejects.toThrow("Mettez l’application à jour");
  await ship();
  // The failed start has already stopped its server, so a plain `open` is enough. Version 1 is
  // recorded, and the rename doesn't run a second time.
  await open();
  expect(await ask("SELECT title FROM company")).toEqual([{ title: "Atelier" }]);
});

test("loaded books are renewed at the next opening too, though they bear today's mark", async () => {
  await home.ship("functions/total.sql", "CREATE FUNCTION total() RETURNS text RETURN 'ours';");
  await open();
  await ask("CREATE OR REPLACE FUNCTION total() RETURNS text RETURN 'foreign'");
  const dump = join(home.folder, "dump.sql");
  // The dump carries the digest too, as the comment on `schema_migrations`. Were it believed,
  // `prepareSchema` would return early and 'foreign' would stay.
  await link().dump(dump, 60_000);
  await loadDump(link(), dump);
  await reopen();
  expect(await ask("SELECT total()")).toEqual([{ total: "ours" }]);
});

test("reference rows are those of the files, and those that the books use", async () => {
  await home.ship(
    "tables/2_colour.sql",
    `CREATE TABLE ref_colour (code text PRIMARY KEY, label text);
     CREATE TABLE painting (colour text REFERENCES ref_colour);`,
  );
  const rows = (values: string) => `INSERT INTO ref_colour VALUES ${values};`;
  await home.ship("reference/colours.sql", rows("('r', 'Red'), ('g', 'Green'), ('b', 'Blue')"));
  await open();
  await ask("INSERT INTO painting VALUES ('g')");
  await home.ship("reference/colours.sql", rows("('r', 'Rouge'), ('w', 'Blanc')"));
  await reopen();
  // `r` takes its new label and `w` is added. `b` goes, while `g` stays because the foreign key of
  // `painting` refuses its deletion.
  expect(await ask("SELECT * FROM ref_colour ORDER BY code")).toEqual([
    { code: "g", label: "Green" },
    { code: "r", label: "Rouge" },
    { code: "w", label: "Blanc" },
  ]);
  // Who writes a row twice reads which one.
  await home.ship("reference/colours.sql", rows("('r', 'Rouge'), ('r', 'Rot')"));
  await expect(reopen()).rejects.toThrow("(code)=(r)");
});

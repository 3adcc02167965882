import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { readdir, readFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { Client } from "pg";
import { reader } from "./access";
import type { DatabaseLink } from "./database-link";
import { holdBooks } from "./hold-books";
import { clearTables, copyReferenceTables, takeReferenceRows } from "./schema-steps";

const changeLimit = 600_000;

const migrationsTable = `CREATE TABLE IF NOT EXISTS public.schema_migrations
  (version INTEGER PRIMARY KEY, name TEXT, applied_at TIMESTAMPTZ NOT NULL DEFAULT now())`;

/**
 * Books that came from elsewhere may say that they are up to date, with anybody's texts on their
 * tables. Without the mark they are renewed before anything else, be it at the next opening.
 */
export const distrustSchema = `${migrationsTable};
COMMENT ON TABLE public.schema_migrations IS NULL`;

const isNewer =
  "Ces comptes viennent d’une version plus récente de Tolvo. Mettez l’application à jour pour les ouvrir.";

/** Whoever reads while the books are restored or renewed reads on. */
const showReader = `DO $$ BEGIN
  IF to_regrole('${reader}') IS NOT NULL THEN
    GRANT SELECT ON ALL TABLES IN SCHEMA public TO ${reader};
  END IF;
END $$`;

interface SchemaState {
  readonly hasTables: boolean;
  /** Of what stands on the tables. */
  readonly digest: string | null;
  /** The migrations that ran. */
  readonly versions: readonly number[];
}

const readState = `SELECT to_regclass('public.company') IS NOT NULL AS "hasTables",
  obj_description('public.schema_migrations'::regclass) AS digest,
  ARRAY(SELECT version FROM public.schema_migrations) AS versions`;

/**
 * Brings a database to the schema that the application ships, be it new, older or restored. Tables
 * begin with `tables/` and change by `migrations/` alone. Triggers, functions, views and reference
 * rows are made anew when a text among them changed. All of it happens, or nothing.
 */
export async function prepareSchema(
  database: DatabaseLink,
  resourceFolders: readonly string[],
): Promise<void> {
  const tables = resourceFolders.map((path) => join(path, "database/tables")).find(existsSync);
  if (!tables) throw new Error("database/tables introuvable");
  const [state, shipped] = await Promise.all([
    database.query<SchemaState>(`${migrationsTable}; ${readState}`),
    readShipped(dirname(tables)),
  ]);
  const applied = new Set(state?.versions);
  const newest = Math.max(0, ...shipped.migrations.map(({ version }) => version));
  // Older rules would book and declare by other tables than their own.
  if (Math.max(0, ...applied) > newest) throw new Error(isNewer);
  const waiting = shipped.migrations.filter(({ version }) => !applied.has(version));
  if (waiting.length === 0 && state?.digest === shipped.digest) return;

  await database.change(changeLimit, async (books) => {
    const runFiles = async (paths: readonly string[]) => {
      for (const path of paths) await runFile(books, path);
    };
    await books.query(holdBooks);
    if (!state?.hasTables) await runFiles(shipped.tables);
    await books.query(clearTables);
    for (const { path, version, name } of waiting) {
      await runFile(books, path);
      const note = "INSERT INTO schema_migrations (version, name) VALUES ($1, $2)";
      await books.query(note, [version, name]);
    }
    await runFiles(shipped.objects);
    await books.query(copyReferenceTables);
    await runFiles(shipped.rows);
    await books.query(takeReferenceRows);
    await books.query(showReader);
    await books.query(`COMMENT ON TABLE schema_migrations IS '${shipped.digest}'`);
  });
}

async function runFile(books: Client, path: string): Promise<void> {
  try {
    await books.query(await readFile(path, "utf8"));
  } catch (error) {
    // The detail names the row that the message leaves out.
    const { message = error, detail } = Object(error);
    throw new Error(`${basename(path)}\u00a0: ${[message, detail].filter(Boolean).join(" ")}`);
  }
}

async function readShipped(folder: string) {
  const files = async (name: string) => {
    const names = await readdir(join(folder, name), { recursive: true }).catch(() => []);
    return names
      .filter((name) => name.endsWith(".sql"))
      .sort()
      .map((file) => join(folder, name, file));
  };
  const [tables = [], migrations = [], functions = [], triggers = [], views = [], rows = []] =
    await Promise.all(
      ["tables", "migrations", "functions", "triggers", "views", "reference"].map(files),
    );
  const objects = [...functions, ...triggers, ...views];
  const texts = await Promise.all([...objects, ...rows].map((path) => readFile(path)));
  const digest = createHash("sha256").update(clearTables + copyReferenceTables + takeReferenceRows);
  for (const text of texts) digest.update(text);
  return {
    tables,
    migrations: migrations.flatMap((path) => {
      const name = basename(path);
      const [, version] = /^(\d+)_/.exec(name) ?? [];
      return version ? [{ path, name, version: Number(version) }] : [];
    }),
    objects,
    rows,
    digest: digest.digest("hex"),
  };
}

import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import type { DatabaseLink } from "./cluster";

const changeLimit = 600_000;

const hasCompany =
  "SELECT EXISTS (SELECT FROM information_schema.tables WHERE table_name = 'company')";
const versionsTable = `CREATE TABLE IF NOT EXISTS schema_migrations
  (version INTEGER PRIMARY KEY, name TEXT, applied_at TIMESTAMPTZ NOT NULL DEFAULT now())`;
const appliedVersions = "SELECT version FROM schema_migrations";

/** Brings a database to the schema that the application ships: made once, then moved on. */
export async function prepareSchema(
  database: DatabaseLink,
  resourceFolders: readonly string[],
): Promise<void> {
  // One run of the client tells all: an opened company waits for this at every start.
  const read = () => database.query(hasCompany, versionsTable, appliedVersions);
  const answer = await read().catch(async () => {
    await database.createDatabase();
    return read();
  });
  const [made, ...applied] = answer.split(/\s+/);
  if (made !== "t") {
    const file = findResource(resourceFolders, "database/init.sql");
    if (!file) throw new Error("database/init.sql introuvable");
    await database.psql(["-q", "-v", "ON_ERROR_STOP=1", "-f", file], { timeLimit: changeLimit });
  }
  await migrate(database, resourceFolders, applied);
}

/** For a database whose schema came from elsewhere, an older backup for instance. */
export async function runMigrations(
  database: DatabaseLink,
  resourceFolders: readonly string[],
): Promise<void> {
  const answer = await database.query(versionsTable, appliedVersions);
  await migrate(database, resourceFolders, answer.split(/\s+/));
}

async function migrate(
  database: DatabaseLink,
  resourceFolders: readonly string[],
  appliedVersions: readonly string[],
): Promise<void> {
  const folder = findResource(resourceFolders, "database/migrations");
  if (!folder) return;
  const applied = new Set(appliedVersions.map(Number));
  const names = (await readdir(folder)).filter((name) => /^\d+_.*\.sql$/.test(name)).sort();
  for (const name of names) {
    const version = Number.parseInt(name, 10);
    if (applied.has(version)) continue;
    const record = `INSERT INTO schema_migrations (version, name)
      VALUES (${version}, '${name.replaceAll("'", "''")}')`;
    // In one run, which ends even when the application does not.
    const commands = ["-f", join(folder, name), "-c", record];
    await database.psql(["-q", "-v", "ON_ERROR_STOP=1", ...commands], { timeLimit: changeLimit });
  }
}

function findResource(folders: readonly string[], path: string): string | undefined {
  return folders.map((folder) => join(folder, path)).find(existsSync);
}

import { existsSync, mkdirSync, renameSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import Libsql from "libsql";
import { migrations } from "./migrations";

export type Database = Libsql.Database;

type MigrationProgress = { type: "InProgress"; value: number } | { type: "Done" };

interface OpenOptions {
  /** A file, or ":memory:". */
  readonly path: string;
  /** Told only when this start creates or changes the file. */
  onProgress?(progress: MigrationProgress): void;
  /** A file that can't be read here was put aside under this name. */
  onSetAside?(path: string): void;
  /** A newer version had its try, and was never said to work: what it made of the file doesn't count. */
  readonly isReturn?: boolean;
}

/** The conversations as they were before this version changed their form, until it starts again. */
const formerPath = (path: string) => `${path}.former`;

class NewerDatabase extends Error {}

export function openDatabase(options: OpenOptions): Database {
  const { path } = options;
  try {
    if (path !== ":memory:") mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    return openFile(options);
  } catch (error) {
    if (error instanceof NewerDatabase) {
      if (!options.isReturn || !existsSync(formerPath(path))) throw error;
      putAside(options);
      renameSync(formerPath(path), path);
      return openFile(options);
    }
    if (!isUnreadable(error)) {
      throw new Error(`Les conversations ne peuvent pas être ouvertes\u00a0: ${path}`, {
        cause: error,
      });
    }
    putAside(options);
    return openFile(options);
  }
}

function putAside({ path, onSetAside }: OpenOptions): void {
  const aside = `${path}.${new Date().toISOString().replace(/\D/g, "").slice(0, 14)}`;
  for (const suffix of ["-wal", "-shm", ""]) moveIfThere(path + suffix, aside + suffix);
  onSetAside?.(aside);
}

/** Leaves everything in the one file, without a log beside it. */
export function closeDatabase(database: Database): void {
  try {
    database.pragma("wal_checkpoint(TRUNCATE)");
  } finally {
    database.close();
  }
}

/** All or nothing. The library's own one hides why a full disk ended it. */
export function together<Result>(database: Database, work: () => Result): Result {
  database.exec("BEGIN");
  try {
    const result = work();
    database.exec("COMMIT");
    return result;
  } catch (error) {
    if (database.inTransaction) database.exec("ROLLBACK");
    throw error;
  }
}

function openFile({ path, onProgress }: OpenOptions): Database {
  const database = new Libsql(path, { timeout: 5000 });
  try {
    // A prompt that was sent outlives a power cut too.
    database.exec("PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL");
    migrate(database, path, path === ":memory:" ? undefined : onProgress);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

function migrate(database: Database, path: string, onProgress: OpenOptions["onProgress"]): void {
  const [version = 0] = numbers(database.prepare("PRAGMA user_version").raw().get());
  if (version > migrations.length) {
    throw new NewerDatabase(
      "Les conversations ont été enregistrées par une version plus récente de Tolvo. " +
        "Installez cette version pour les ouvrir.",
    );
  }
  if (path !== ":memory:") rmSync(formerPath(path), { force: true });
  if (version === migrations.length) return;
  if (version > 0) database.prepare("VACUUM INTO ?").run(formerPath(path));
  for (const [index, statements] of migrations.entries()) {
    if (index < version) continue;
    onProgress?.({
      type: "InProgress",
      value: Math.round((100 * (index - version)) / (migrations.length - version)),
    });
    together(database, () => {
      database.exec(statements);
      database.exec(`PRAGMA user_version = ${index + 1}`);
    });
  }
  onProgress?.({ type: "Done" });
}

function numbers(row: unknown): number[] {
  return Array.isArray(row) ? row.map(Number) : [];
}

function isUnreadable(error: unknown): boolean {
  return (
    error instanceof Error &&
    "code" in error &&
    (error.code === "SQLITE_NOTADB" || error.code === "SQLITE_CORRUPT")
  );
}

function moveIfThere(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if (!(error instanceof Error && "code" in error && error.code === "ENOENT")) throw error;
  }
}

import { randomBytes } from "node:crypto";
import { open } from "node:fs/promises";
import { wayOut } from "../../../platform/accounting/core/files";
import type { DatabaseLink } from "../postgres/database-link";
import { holdBooks } from "../postgres/hold-books";
import { distrustSchema } from "../postgres/schema";
import { dumpLimit } from "./dump-file";

/** What a new database says of its schema, which a dump then need not tell. */
export const unmarkSchema = "COMMENT ON SCHEMA public IS 'standard public schema'";

/** The schema as a new database has it: `pg_dump` tells only what differs. */
const emptySchema = `SET client_min_messages = warning;
DROP SCHEMA public CASCADE;
CREATE SCHEMA public AUTHORIZATION pg_database_owner;
GRANT USAGE ON SCHEMA public TO PUBLIC;
${unmarkSchema};`;

/**
 * Screens of large books would wait for seconds until the server does so by itself. It warns of its
 * own tables, which aren't the owner's.
 */
const countRows = "SET client_min_messages = error; ANALYZE";

/**
 * Replaces the books by those of a dump, or leaves them as they are; new ones are then to be renewed.
 * The dump comes from outside:
 * its SQL runs as the owner of the books, who reaches nothing else on the machine, and the client
 * carries out none of the commands that it may hold.
 */
export async function loadDump(
  link: DatabaseLink,
  dump: string,
  ...afterwards: string[]
): Promise<void> {
  await silenceOwnRestriction(dump);
  const key = randomBytes(24).toString("hex");
  const commands = [
    ["-c", `\\restrict ${key}`],
    ["-c", holdBooks],
    ["-c", emptySchema],
    ["-f", dump],
    ...[distrustSchema, countRows, ...afterwards].map((sql) => ["-c", sql]),
  ];
  const args = ["-q", "--single-transaction", "-v", "ON_ERROR_STOP=1", ...commands.flat()];
  try {
    await link.psql(args, { timeLimit: dumpLimit });
  } catch (error) {
    throw new Error(explain(error instanceof Error ? error.message : String(error)));
  }
}

const unchanged = "la base de données n’a pas été modifiée.";

export const notRestored = (reason: string) =>
  `La sauvegarde n’a pas pu être restaurée et ${unchanged}\n${reason}`;

const outside = "address outside of the folder";

/** The tools would go to no such place either: the user should know where the backup leads them. */
export const refuseWaysOut = `DO $$ BEGIN
  IF EXISTS (SELECT FROM public.source_file WHERE storage_url ~ '${wayOut}') THEN
    RAISE '${outside}';
  END IF;
END $$`;

function explain(reason: string): string {
  const refused = (what: string) =>
    `Cette sauvegarde ${what}\u00a0: elle est refusée et ${unchanged}`;
  if (/commands are restricted|wrong key|permission denied/.test(reason)) {
    return refused("contient des commandes interdites");
  }
  if (reason.includes(outside)) {
    return refused("nomme des fichiers hors du dossier de la société");
  }
  return notRestored(reason);
}

/**
 * A dump restricts the client by a key of its own, first and last thing, which cannot be done
 * twice: the two commands become comments.
 */
async function silenceOwnRestriction(dump: string): Promise<void> {
  const file = await open(dump, "r+");
  try {
    const { size } = await file.stat();
    const silence = async (command: string, start: number) => {
      const part = Buffer.alloc(Math.min(4096, size));
      await file.read(part, 0, part.length, start);
      const found = part.indexOf(`\n${command} `);
      if (found >= 0) await file.write("--", start + found + 1);
    };
    await silence("\\restrict", 0);
    await silence("\\unrestrict", Math.max(0, size - 4096));
  } finally {
    await file.close();
  }
}

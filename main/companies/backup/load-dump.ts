import { wayOut } from "../../../platform/accounting/core/files";
import { unmarkSchema } from "../../../platform/accounting/core/restored";
import { adviceOn } from "../../failures";
import { reader } from "../postgres/access";
import type { DatabaseLink } from "../postgres/database-link";
import { holdBooks } from "../postgres/hold-books";
import { distrustSchema } from "../postgres/schema";
import { dumpLimit } from "./dump-file";
import { runDump } from "./run-dump";

/** The schema as a new database has it: `pg_dump` tells only what differs. */
const emptySchema = `SET client_min_messages = warning;
DROP SCHEMA public CASCADE;
CREATE SCHEMA public AUTHORIZATION pg_database_owner;
GRANT USAGE ON SCHEMA public TO PUBLIC;
${unmarkSchema};
-- Some backups name it, and a new computer has none yet.
DO $$ BEGIN
  IF to_regrole('${reader}') IS NULL THEN CREATE ROLE ${reader}; END IF;
END $$;`;

/**
 * Screens of large books would wait for seconds until the server does so by itself. It warns of its
 * own tables, which aren't the owner's.
 */
const countRows = "SET client_min_messages = error; ANALYZE";

/**
 * Replaces the books by those of a dump, or leaves them as they are; new ones are then to be renewed.
 * The dump comes from outside: its SQL runs as the owner of the books, who reaches nothing else on the
 * machine.
 */
export async function loadDump(
  link: DatabaseLink,
  dump: string,
  ...afterwards: string[]
): Promise<void> {
  try {
    await link.change(dumpLimit, async (books) => {
      await books.query(holdBooks);
      await books.query(emptySchema);
      await runDump(books, dump);
      for (const sql of [distrustSchema, countRows, ...afterwards]) await books.query(sql);
    });
  } catch (error) {
    throw explain(error);
  }
}

const unchanged = "la base de données n’a pas été modifiée.";

/** The server speaks English, and of its own tables: that is left to the log. */
export function notRestored(cause: unknown): Error {
  const advice = cause instanceof Error && adviceOn(cause);
  const told = `La sauvegarde n’a pas pu être restaurée et ${unchanged}`;
  return new Error(advice ? `${told}\n${advice}` : told, { cause });
}

const outside = "address outside of the folder";

/** The tools would go to no such place either: the user should know where the backup leads them. */
export const refuseWaysOut = `DO $$ BEGIN
  IF EXISTS (SELECT FROM public.source_file WHERE storage_url ~ '${wayOut}') THEN
    RAISE '${outside}';
  END IF;
END $$`;

function explain(cause: unknown): Error {
  const reason = cause instanceof Error ? cause.message : String(cause);
  const refused = (what: string) =>
    new Error(`Cette sauvegarde ${what}\u00a0: elle est refusée et ${unchanged}`, { cause });
  // No SQL has a backslash outside of texts: it begins commands for a client program.
  if (/at or near "\\"|permission denied/.test(reason)) {
    return refused("contient des commandes interdites");
  }
  if (reason.includes(outside)) {
    return refused("nomme des fichiers hors du dossier de la société");
  }
  return notRestored(cause);
}

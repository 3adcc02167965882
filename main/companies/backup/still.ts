import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { link, rm } from "node:fs/promises";
import { dirname, isAbsolute, join, sep } from "node:path";
import type { Client } from "pg";
import { wayOut } from "../../../platform/accounting/core/files";
import { makeFolder } from "../../../platform/files";
import { forEachFile } from "../files";
import type { CompanyFolders } from "../folders";
import { patience } from "../postgres/access";
import type { DatabaseLink } from "../postgres/database-link";
import { listWorkingFiles } from "../working-files";
import { waitingPrefix } from "./waiting-files";

/** The books and the files of a company at one moment. */
interface Still {
  /** Names the moment to `pg_dump`. */
  readonly snapshot: string;
  /** Where each file of the working folder can be read, whatever becomes of it there. */
  readonly files: ReadonlyMap<string, string>;
}

/**
 * Lends a still of a company that goes on being worked on. Changes of pieces wait while every file
 * gets a second name, which takes no room and no time to speak of.
 */
export async function withStill<Result>(
  company: { siren: string; link: DatabaseLink; folders: CompanyFolders },
  work: (still: Still) => Promise<Result>,
): Promise<Result> {
  const { siren, link: database, folders } = company;
  const names = join(folders.workingFolders, waitingPrefix(siren) + randomUUID());
  const workdir = folders.workdir(siren);
  /** The moment lasts as long as the connection that reads in it. */
  const capture = (reading: Client): Promise<Still> =>
    database.connect(async (changes) => {
      await changes.query(`SET lock_timeout = '${patience}'`);
      await changes.query("BEGIN; LOCK source_file IN SHARE MODE");
      await reading.query("BEGIN ISOLATION LEVEL REPEATABLE READ");
      const { rows } = await reading.query<{ snapshot: string; addresses: string[] }>(
        `SELECT pg_export_snapshot() AS snapshot,
           ARRAY(SELECT storage_url FROM source_file WHERE storage_url IS NOT NULL) AS addresses`,
      );
      const [{ snapshot, addresses } = { snapshot: "", addresses: [] }] = rows;
      const files = await nameFiles(workdir, names);
      addNamed(files, workdir, addresses);
      return { snapshot, files };
    });
  try {
    return await database.connect(async (reading) => work(await capture(reading)));
  } finally {
    await rm(names, { recursive: true, force: true });
  }
}

/** Gives each file a second name in another folder; some disks know none, and it is read in place. */
async function nameFiles(workdir: string, target: string): Promise<Map<string, string>> {
  const files = new Map<string, string>();
  await forEachFile(await listWorkingFiles(workdir), async (file) => {
    const [path, name] = [join(workdir, file), join(target, file)];
    await makeFolder(dirname(name));
    try {
      await link(path, name);
      files.set(file, name);
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code !== "ENOENT") files.set(file, path);
      // Names in an old encoding come with this sign, and lead nowhere.
      else if (file.includes("\uFFFD")) throw new Error(unreadable(file));
    }
  });
  return files;
}

const unreadable = (file: string) =>
  `Le nom du fichier «\u00a0${file}\u00a0» contient un caractère illisible. Renommez-le, puis recommencez.`;

const leadsOut = new RegExp(wayOut);

/** What the books name belongs to the backup wherever a link leads to it; without it there is none. */
function addNamed(files: Map<string, string>, workdir: string, addresses: readonly string[]): void {
  const missing: string[] = [];
  for (const address of addresses) {
    const inside = address.startsWith(workdir + sep) ? address.slice(workdir.length + 1) : address;
    const file = inside.split("/").join(sep);
    // Some addresses lead into the books themselves, or to where an earlier computer had its files.
    if (files.has(file) || isAbsolute(file) || /^[a-z]+:/i.test(file)) continue;
    const path = join(workdir, file);
    if (!leadsOut.test(file) && existsSync(path)) files.set(file, path);
    else missing.push(inside);
  }
  if (missing.length === 0) return;
  const [lost, advice] =
    missing.length > 1
      ? [
          `${missing.length} fichiers manquent`,
          "Remettez-les à leur place ou supprimez leurs pièces",
        ]
      : ["un fichier manque", "Remettez-le à sa place ou supprimez sa pièce"];
  throw new Error(
    `La sauvegarde serait incomplète\u00a0: ${lost} dans le dossier de la société (${missing[0]}${missing.length > 1 ? "…" : ""}). ${advice}, puis recommencez.`,
  );
}

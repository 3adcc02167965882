import { randomUUID } from "node:crypto";
import { lstat, readdir, rename, rm, stat } from "node:fs/promises";
import { dirname, join, relative, resolve } from "node:path";
import { text } from "node:stream/consumers";
import { z } from "zod";
import type { BackupManifest } from "../../../bridge/companies";
import { markRestored } from "../../../platform/accounting/core/restored";
import {
  copyWhole,
  keepAllNames,
  keepNames,
  makeFolder,
  renameWhenFree,
} from "../../../platform/files";
import {
  type ArchiveEntry,
  DamagedArchive,
  extractEntry,
  isFolder,
  localPath,
  requireRoom,
  withArchive,
} from "../archive";
import { forEachFile } from "../files";
import type { CompanyFolders } from "../folders";
import type { DatabaseLink } from "../postgres/database-link";
import { checkSiren } from "../siren";
import { isWithin } from "../working-files";
import { dumpLimit, withDumpFile } from "./dump-file";
import { loadDump, notRestored, refuseWaysOut } from "./load-dump";
import { rewriteStorageUrls } from "./storage-urls";
import { waitingFiles, waitingPrefix } from "./waiting-files";
import { companyName } from "./write-backup";

const longestManifest = 100_000;

/** The open company, into which backups are restored. */
interface RestoreTarget {
  readonly siren: string;
  readonly link: DatabaseLink;
  readonly folders: CompanyFolders;
  /** Brings restored books to the schema of this application. */
  renew(): Promise<void>;
  /** The same, or closes them. */
  migrate(): Promise<void>;
  /** The last moment of the former books; its failure leaves them. */
  beforeReplacing(): Promise<void>;
  /** Windows show the former books until they hear of the new ones. */
  onReplaced(): Promise<void>;
  /** The company is listed under the name that its books give. */
  setName(name: string): Promise<void>;
}

const filesAreMissing =
  "La comptabilité est restaurée, mais certains fichiers ne le sont pas encore. Fermez les programmes qui les utilisent, puis rouvrez la société.";

/**
 * Restores the books and the files of a backup, or nothing at all. The files wait beside the
 * working folder until the books are in place; `finishRestore` then takes them there, at the next
 * opening if it can't now.
 */
export async function restoreBackup(path: string, target: RestoreTarget): Promise<void> {
  const { siren, link, folders } = target;
  const name = waitingPrefix(siren) + randomUUID();
  const waiting = join(folders.workingFolders, name);
  const unpack = async (entries: readonly ArchiveEntry[], dump: string) => {
    await checkOwner(await manifestOf(entries), target);
    const books = findEntry(entries, "database.sql");
    const files = entries.flatMap((entry) => placeOf(entry, waiting));
    await makeFolder(waiting);
    await requireRoom([books], dirname(dump));
    await requireRoom(entries, waiting);
    await extractEntry(books, dump);
    await forEachFile(files, async ({ entry, path }) => {
      if (isFolder(entry)) await makeFolder(path);
      else await extractEntry(entry, path);
    });
    await keepAllNames(waiting);
  };
  let loaded = false;
  const replace = (dump: string) =>
    withDumpFile(async (former) => {
      await target.beforeReplacing();
      await link.dump(former, dumpLimit);
      // The books themselves tell whether the waiting files are theirs, should we end here.
      await loadDump(link, dump, refuseWaysOut, `COMMENT ON SCHEMA public IS '${name}'`);
      loaded = true;
      try {
        await renewOrReturn(target, former);
        await finishRestore(target).catch((cause) => {
          throw new Error(filesAreMissing, { cause });
        });
      } finally {
        await target.onReplaced();
      }
    });
  try {
    await withDumpFile(async (dump) => {
      await withArchive(path, (entries) => unpack(entries, dump));
      // A piece that is filed before its restored file is there would take that of another.
      await link.alone(() => replace(dump));
    });
  } catch (error) {
    if (!loaded) await rm(waiting, { recursive: true, force: true });
    throw error;
  }
}

/** Books that can't come to today's schema give way to the former ones. */
async function renewOrReturn(target: RestoreTarget, former: string): Promise<void> {
  try {
    await target.renew();
  } catch (error) {
    const isBack = await loadDump(target.link, former).then(
      () => true,
      () => false,
    );
    await target.migrate();
    // A server that went away took the former ones neither: by now, or at the next opening, the restored ones are renewed.
    if (!isBack) return;
    await finishRestore(target);
    throw notRestored(error);
  }
}

/** Takes restored files to their place, also those of a restore that was cut short. */
export async function finishRestore({
  siren,
  link,
  folders,
  setName,
}: Omit<RestoreTarget, "renew" | "migrate" | "beforeReplacing" | "onReplaced">): Promise<void> {
  const waiting = await waitingFiles(folders, siren);
  if (waiting.length === 0) return;
  const restored = await link.query<{ name: string | null }>(
    "SELECT obj_description('public'::regnamespace) AS name",
  );
  const workdir = folders.workdir(siren);
  for (const name of waiting) {
    const folder = join(folders.workingFolders, name);
    if (name === restored?.name) {
      await moveInto(folder, workdir);
      await rewriteStorageUrls(link, workdir);
      const called = await companyName(link);
      if (called) await setName(called);
      await link.query(markRestored);
    }
    await rm(folder, { recursive: true, force: true });
  }
}

function findEntry(entries: readonly ArchiveEntry[], name: string): ArchiveEntry {
  const entry = entries.find((entry) => entry.name === name);
  if (!entry) throw new Error(`${name} introuvable dans l'archive`);
  return entry;
}

const manifestContent = z.object({
  siren: z.unknown().transform(checkSiren),
  company_name: z.string().nullish().catch(null),
  date: z.iso.datetime().nullish().catch(null),
});

/** What a backup says of itself. */
export function readManifest(path: string): Promise<BackupManifest> {
  return withArchive(path, manifestOf);
}

async function manifestOf(entries: readonly ArchiveEntry[]): Promise<BackupManifest> {
  const manifest = findEntry(entries, "manifest.json");
  if (manifest.size > longestManifest) throw new DamagedArchive();
  const content: unknown = JSON.parse(await text(await manifest.read()));
  const { siren, company_name = null, date = null } = manifestContent.parse(content);
  return { siren, name: company_name, date };
}

export async function checkOwner(
  { siren: saved, name: company_name }: BackupManifest,
  active: Pick<RestoreTarget, "siren" | "link">,
): Promise<void> {
  if (saved === active.siren) return;
  const name = await companyName(active.link);
  // Only their numbers tell two companies of one name apart.
  const [theirs, ours] = company_name === name ? [] : [company_name, name];
  throw new Error(
    `Cette sauvegarde est pour ${theirs || saved}, mais la société active est ${ours || active.siren}`,
  );
}

/** Where an entry waits, once sure that it will land in the working folder. */
function placeOf(entry: ArchiveEntry, waiting: string) {
  const [, name] = /^files\/(.+)$/s.exec(entry.name) ?? [];
  if (!name) return [];
  const path = resolve(waiting, localPath(name));
  if (!isWithin(waiting, path)) {
    throw new Error("Archive invalide\u00a0: chemin de fichier hors du dossier de la société");
  }
  // No backup of ours holds the folder's repository, whose settings could start programs.
  if (/^\.git([\\/]|$)/i.test(relative(waiting, path))) return [];
  return [{ entry, path }];
}

async function moveInto(source: string, target: string): Promise<void> {
  const entries = await readdir(source, { withFileTypes: true });
  await makeFolder(target);
  for (const entry of entries) {
    const [from, to] = [join(source, entry.name), join(target, entry.name)];
    // A folder where the backup has a file, or the other way round, keeps its content beside it.
    const there = await stat(to).catch(() => lstat(to).catch(() => undefined));
    if (there && there.isDirectory() !== entry.isDirectory()) {
      await rename(to, `${to}.avant-${Date.now()}`);
    }
    if (entry.isDirectory()) await moveInto(from, to);
    else await moveFile(from, to);
  }
  await keepNames(target);
}

async function moveFile(from: string, to: string): Promise<void> {
  try {
    await renameWhenFree(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error;
    // A link leads the folder to another disk.
    await copyWhole(from, to);
  }
}

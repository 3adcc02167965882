import { createWriteStream } from "node:fs";
import { type FileHandle, mkdir, open, rm, stat } from "node:fs/promises";
import { basename, dirname, join, sep } from "node:path";
import { addAbortSignal, type Readable } from "node:stream";
import { finished, pipeline } from "node:stream/promises";
import { ZipFile } from "yazl";
import { renameWhenFree } from "../files";
import type { DatabaseLink } from "../postgres/database-link";
import { listWorkingFiles } from "../working-files";
import { isBackup, unfinishedEnding } from "./auto-backup";
import { withDumpFile } from "./dump-file";

export const dumpLimit = 120_000;

export interface BackupSource {
  readonly siren: string;
  readonly link: DatabaseLink;
  readonly workdir: string;
  readonly appVersion: string;
}

/** Writes everything that brings a company back into one zip; the one it replaces stays until then. */
export async function writeBackup(source: BackupSource, destination: string): Promise<void> {
  const { siren, link, workdir } = source;
  await identify(workdir);
  await withDumpFile(async (dump) => {
    await link.dump(dump, dumpLimit);
    const manifest = {
      siren,
      company_name: await companyName(link),
      date: new Date().toISOString(),
      app_version: source.appVersion,
    };
    const zip = new ZipFile();
    zip.addBuffer(Buffer.from(JSON.stringify(manifest, null, 2)), "manifest.json");
    zip.addFile(dump, "database.sql");
    await writeZip(zip, destination, (stop) => addFiles(zip, workdir, stop));
  });
}

/** Writes a zip while it is filled. */
async function writeZip(
  zip: ZipFile,
  path: string,
  fill: (stop: AbortSignal) => Promise<void>,
): Promise<void> {
  const draft = path + unfinishedEnding;
  await mkdir(dirname(path), { recursive: true });
  const content = zip.outputStream as Readable;
  const fail = (error: Error) => content.destroy(error);
  zip.on("error", fail);
  const stop = new AbortController();
  const filled = fill(stop.signal).then(() => zip.end(), fail);
  try {
    await pipeline(content, createWriteStream(draft, { flush: true, mode: 0o600 }));
    await renameWhenFree(draft, path);
  } finally {
    stop.abort();
    await filled;
    await rm(draft, { force: true });
  }
}

/** Most pieces: to compress them again takes long and saves next to nothing. */
const compressed = /\.(pdf|png|jpe?g|webp|gif|hei[cf]|zip|xlsx|docx|ods|odt)$/i;

async function addFiles(zip: ZipFile, workdir: string, stop: AbortSignal): Promise<void> {
  const before = await identify(workdir);
  let last: Promise<void> | undefined;
  for (const file of await listWorkingFiles(workdir)) {
    // With the earlier ones inside, each would be twice as large as the last.
    if (isBackup(basename(file))) continue;
    const handle = await openFile(workdir, file);
    if (!handle) continue;
    // As a stream: the agent may be writing the file.
    const content = addAbortSignal(stop, handle.createReadStream());
    const name = file.split(sep).join("/").replaceAll("\\", "_");
    zip.addReadStream(content, `files/${name}`, { compress: !compressed.test(file) });
    const read = finished(content);
    // It is awaited later: the next file opens while this one is read.
    read.catch(() => undefined);
    await last;
    last = read;
  }
  await last;
  // A company deleted meanwhile must not leave a backup that lacks its files.
  if ((await identify(workdir)) !== before) throw missing(workdir);
}

/** Tells a folder from another one that took its place. */
async function identify(workdir: string): Promise<string> {
  const stats = await stat(workdir).catch(() => undefined);
  if (!stats) throw missing(workdir);
  return `${stats.ino} ${stats.birthtimeMs}`;
}

function missing(workdir: string): Error {
  return new Error(`Dossier societe introuvable: ${workdir}`);
}

/** Nothing when the file is gone since it was listed. */
async function openFile(workdir: string, file: string): Promise<FileHandle | undefined> {
  try {
    return await open(join(workdir, file));
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    // The marks that office programs put beside open documents.
    if (code === "EBUSY" && basename(file).startsWith("~$")) return undefined;
    if (code !== "ENOENT") throw error;
    // Names in an old encoding come with this sign, and lead nowhere.
    if (file.includes("\uFFFD")) {
      throw new Error(
        `Le nom du fichier «\u00a0${file}\u00a0» contient un caractère illisible. Renommez-le, puis recommencez.`,
      );
    }
    return undefined;
  }
}

async function companyName(link: DatabaseLink): Promise<string | null> {
  const name = await link.query("SELECT name FROM company LIMIT 1").catch(() => "");
  return name || null;
}

import { createReadStream, createWriteStream, existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { basename, dirname, sep } from "node:path";
import { addAbortSignal, type Readable } from "node:stream";
import { finished, pipeline } from "node:stream/promises";
import { ZipFile } from "yazl";
import { tellMissingFolder } from "../../../platform/accounting/records/refusals";
import { makeFolder, makeNames, renameWhenFree } from "../../../platform/files";
import type { CompanyFolders } from "../folders";
import type { DatabaseLink } from "../postgres/database-link";
import { isBackup, unfinishedEnding } from "./auto-backup";
import { dumpLimit, withDumpFile } from "./dump-file";
import { withStill } from "./still";

interface BackupSource {
  readonly siren: string;
  readonly link: DatabaseLink;
  readonly folders: CompanyFolders;
  readonly appVersion: string;
}

/** Writes everything that brings a company back into one zip; the one it replaces stays until then. */
export async function writeBackup(source: BackupSource, destination: string): Promise<void> {
  const { siren, link, folders } = source;
  const workdir = folders.workdir(siren);
  if (!existsSync(workdir)) throw new Error(tellMissingFolder(workdir));
  await withDumpFile((dump) =>
    withStill(source, async ({ snapshot, files }) => {
      await link.dump(dump, dumpLimit, snapshot);
      const manifest = {
        siren,
        company_name: await companyName(link),
        date: new Date().toISOString(),
        app_version: source.appVersion,
      };
      await writeZip(destination, async (zip, stop) => {
        zip.addBuffer(Buffer.from(JSON.stringify(manifest, null, 2)), "manifest.json");
        zip.addFile(dump, "database.sql");
        await addFiles(zip, files, stop);
      });
    }),
  );
}

/** Writes a zip while it is filled: what goes wrong with its first file already ends it. */
async function writeZip(
  path: string,
  fill: (zip: ZipFile, stop: AbortSignal) => Promise<void>,
): Promise<void> {
  const draft = path + unfinishedEnding;
  await makeFolder(dirname(path));
  const zip = new ZipFile();
  const content = zip.outputStream as Readable;
  const fail = (error: Error) => content.destroy(error);
  zip.on("error", fail);
  const stop = new AbortController();
  const written = pipeline(content, createWriteStream(draft, { flush: true, mode: 0o600 }));
  const filled = fill(zip, stop.signal).then(() => zip.end(), fail);
  try {
    await written;
    await makeNames(path, () => renameWhenFree(draft, path));
  } finally {
    stop.abort();
    await filled;
    await rm(draft, { force: true });
  }
}

/** Most pieces: to compress them again takes long and saves next to nothing. */
const compressed = /\.(pdf|png|jpe?g|webp|gif|hei[cf]|zip|xlsx|docx|ods|odt)$/i;

async function addFiles(
  zip: ZipFile,
  files: ReadonlyMap<string, string>,
  stop: AbortSignal,
): Promise<void> {
  let last: Promise<void> | undefined;
  for (const [file, path] of files) {
    // With the earlier ones inside, each would be twice as large as the last.
    if (isBackup(basename(file))) continue;
    // As a stream: the agent may be writing the file.
    const content = addAbortSignal(stop, createReadStream(path));
    const name = file.split(sep).join("/").replaceAll("\\", "_");
    zip.addReadStream(content, `files/${name}`, { compress: !compressed.test(file) });
    const read = finished(content);
    // It is awaited later: the next file opens while this one is read.
    read.catch(() => undefined);
    await last;
    last = read;
  }
  await last;
}

/** As the books have it. */
export async function companyName(link: DatabaseLink): Promise<string | null> {
  const company = await link
    .query<{ name: string }>("SELECT name FROM company LIMIT 1")
    .catch(() => undefined);
  return company?.name || null;
}

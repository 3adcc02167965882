import { createReadStream, createWriteStream, existsSync } from "node:fs";
import { mkdir, rename, rm } from "node:fs/promises";
import { dirname, join, sep } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { ZipFile } from "yazl";
import type { DatabaseLink } from "../postgres/cluster";
import { listWorkingFiles } from "../working-files";
import { unfinishedEnding } from "./auto-backup";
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
  if (!existsSync(workdir)) throw new Error(`Dossier societe introuvable: ${workdir}`);
  await withDumpFile(async (dump) => {
    await link.dump(dump, dumpLimit);
    const manifest = {
      siren,
      company_name: await companyName(link),
      date: new Date().toISOString(),
      app_version: source.appVersion,
    };
    const zip = new ZipFile();
    zip.on("error", (error) => (zip.outputStream as Readable).destroy(error));
    zip.addBuffer(Buffer.from(JSON.stringify(manifest, null, 2)), "manifest.json");
    zip.addFile(dump, "database.sql");
    for (const file of await listWorkingFiles(workdir)) {
      // As a stream: the agent may be writing the file.
      zip.addReadStreamLazy(`files/${file.split(sep).join("/")}`, {}, (open) =>
        open(null, createReadStream(join(workdir, file))),
      );
    }
    zip.end();
    await replaceByStream(destination, zip.outputStream);
  });
}

async function replaceByStream(path: string, content: NodeJS.ReadableStream): Promise<void> {
  const draft = path + unfinishedEnding;
  await mkdir(dirname(path), { recursive: true });
  try {
    await pipeline(content, createWriteStream(draft, { flush: true }));
    await rename(draft, path);
  } finally {
    await rm(draft, { force: true });
  }
}

async function companyName(link: DatabaseLink): Promise<string | null> {
  const name = await link.query("SELECT name FROM company LIMIT 1").catch(() => "");
  return name || null;
}

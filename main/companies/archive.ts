import { createWriteStream } from "node:fs";
import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { getFileNameLowLevel, openPromise } from "yauzl";

export interface ArchiveEntry {
  /** As the archive tells it: check where it leads before using it as a path. */
  readonly name: string;
  read(): Promise<Readable>;
}

/** Opens a zip for the length of the work. */
export async function withArchive<Result>(
  path: string,
  work: (entries: readonly ArchiveEntry[]) => Promise<Result>,
): Promise<Result> {
  // Names that the reader decodes it also judges, in its own words.
  const zip = await openPromise(path, { decodeStrings: false, autoClose: false }).catch((error) => {
    // The system's own errors tell of the file; the reader's would tell a user nothing.
    if ("code" in error) throw error;
    throw new Error(`Ce fichier n’est pas une archive ZIP, ou il est endommagé\u00a0: ${path}`);
  });
  try {
    const entries: ArchiveEntry[] = [];
    for await (const entry of zip.eachEntry()) {
      const { generalPurposeBitFlag, fileNameRaw, extraFields } = entry;
      entries.push({
        name: getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, true),
        read: () => zip.openReadStreamPromise(entry),
      });
    }
    return await work(entries);
  } finally {
    zip.close();
  }
}

export function isFolder({ name }: ArchiveEntry): boolean {
  return name.endsWith("/");
}

export async function extractEntry(entry: ArchiveEntry, path: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await pipeline(await entry.read(), createWriteStream(path));
}

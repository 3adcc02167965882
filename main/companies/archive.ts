import { isUtf8 } from "node:buffer";
import { createWriteStream } from "node:fs";
import { statfs } from "node:fs/promises";
import { dirname } from "node:path";
import {
  pipeline as connect,
  type Readable,
  setDefaultHighWaterMark,
  Transform,
} from "node:stream";
import { pipeline } from "node:stream/promises";
import { crc32 } from "node:zlib";
import { getFileNameLowLevel, openPromise, type ZipFile } from "yauzl";
import { makeFolder } from "../../platform/files";

// What later versions of Node read at a time: twice as quick as the crumbs of this one.
setDefaultHighWaterMark(false, 65_536);

export interface ArchiveEntry {
  /** As the archive tells it: check where it leads before using it as a path. */
  readonly name: string;
  /** Bytes once unpacked; an entry that turns out larger fails. */
  readonly size: number;
  /** Nobody reads it without its password. */
  readonly isClosed: boolean;
  read(): Promise<Readable>;
}

export class DamagedArchive extends Error {
  constructor(
    message = "Cette archive est endommagée. Essayez avec une autre copie.",
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** Opens a zip for the length of the work. Listing a crowded one takes long: `check` may refuse it before. */
export async function withArchive<Result>(
  path: string,
  work: (entries: readonly ArchiveEntry[]) => Promise<Result>,
  check?: (entryCount: number) => void,
): Promise<Result> {
  // Names that the reader decodes it also judges, in its own words.
  const zip = await openPromise(path, { decodeStrings: false, autoClose: false }).catch((error) => {
    // The system's own errors tell of the file; the reader's would tell a user nothing.
    if ("code" in error) throw error;
    throw new DamagedArchive(
      `Ce fichier n’est pas une archive ZIP, ou il est endommagé\u00a0: ${path}`,
    );
  });
  try {
    check?.(zip.entryCount);
    return await work(await entriesOf(zip).catch(damaged));
  } finally {
    zip.close();
  }
}

async function entriesOf(zip: ZipFile): Promise<ArchiveEntry[]> {
  const entries: ArchiveEntry[] = [];
  for await (const entry of zip.eachEntry()) {
    const { generalPurposeBitFlag, fileNameRaw, extraFields } = entry;
    // Many programs write names in UTF-8 without saying so.
    const flags = isUtf8(fileNameRaw) ? generalPurposeBitFlag | 0x800 : generalPurposeBitFlag;
    entries.push({
      name: getFileNameLowLevel(flags, fileNameRaw, extraFields, true),
      size: entry.uncompressedSize,
      isClosed: entry.isEncrypted(),
      read: async () =>
        verified(await zip.openReadStreamPromise(entry).catch(damaged), entry.crc32),
    });
  }
  return entries;
}

/** The reader speaks of its own tables. */
function damaged(cause: unknown): never {
  throw new DamagedArchive(undefined, { cause });
}

/** Fails at the end of a content that is not what went into the archive. */
function verified(content: Readable, expected: number): Readable {
  let sum = 0;
  const check = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      sum = crc32(chunk, sum);
      done(null, chunk);
    },
    flush: (done) => done(sum === expected ? null : new DamagedArchive()),
  });
  // Whoever reads the result hears of its failure.
  return connect(content, check, () => undefined);
}

/** A small archive may hold more than any disk: the rest of the machine must go on working. */
export async function requireRoom(entries: readonly ArchiveEntry[], folder: string): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  const size = entries.reduce((sum, entry) => sum + entry.size, 0);
  if (size <= 0.9 * bavail * bsize) return;
  const told =
    size < 1e9 ? `${Math.ceil(size / 1e6)}\u00a0Mo` : `${(size / 1e9).toFixed(1)}\u00a0Go`;
  throw new Error(
    `Le contenu de cette archive (${told.replace(".", ",")}) ne tient pas sur le disque. Libérez de la place, puis recommencez.`,
  );
}

export function isFolder({ name }: ArchiveEntry): boolean {
  return name.endsWith("/");
}

/** A path of another system as this one can hold it: dates with colons are common on a Mac. */
export function localPath(path: string, platform = process.platform): string {
  return platform === "win32" ? path.replace(/[<>:"|?*]/g, "_") : path;
}

/** Whoever extracts many files writes their names to disk once, at the end. */
export async function extractEntry(entry: ArchiveEntry, path: string): Promise<void> {
  await makeFolder(dirname(path));
  await pipeline(await entry.read(), createWriteStream(path, { flush: true }));
}

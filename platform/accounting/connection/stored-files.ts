import { existsSync, readdirSync, type Stats } from "node:fs";
import { mkdir, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, join, sep } from "node:path";
import type { Company } from "../core/company";
import { digest } from "../core/files";

interface StoredFile {
  readonly storage_url: string;
  readonly sha256: string | null;
  readonly size: number | null;
}

interface FoundFile {
  readonly path: string;
  readonly stats: Stats;
}

/** Brings the folder in line with the books after a crash, a power cut or a hand that tidied up. */
export async function repairFiles({ folder, database }: Company): Promise<void> {
  const stored = await database.read((tx) =>
    tx.all<StoredFile>(
      `SELECT storage_url, sha256, size FROM source_file
       WHERE storage_url IS NOT NULL AND storage_url NOT LIKE 'internal://%'`,
    ),
  );
  const known = new Set(stored.map(({ storage_url }) => storage_url));
  const files = new Set(listFiles(folder));
  const missing = stored.filter(({ storage_url }) => !files.has(storage_url));
  const unknown = await Promise.all(
    [...files]
      .filter((path) => !known.has(path))
      .map(async (path): Promise<FoundFile> => ({ path, stats: await stat(join(folder, path)) })),
  );
  for (const file of unknown) {
    const place = join(folder, file.path);
    const found = await findOwner(place, file.stats.size, missing);
    if (found) {
      missing.splice(missing.indexOf(found), 1);
      const target = join(folder, found.storage_url);
      await mkdir(dirname(target), { recursive: true });
      await rename(place, target);
    } else if (await isSecondName(folder, file.stats, stored)) {
      await rm(place);
    }
  }
}

/** The missing file that lies here under another name. */
async function findOwner(
  place: string,
  size: number,
  missing: readonly StoredFile[],
): Promise<StoredFile | undefined> {
  const alike = missing.filter((file) => file.size === null || Number(file.size) === size);
  if (alike.length === 0) return undefined;
  const sha256 = await digest(place);
  return alike.find((file) =>
    file.sha256 ? file.sha256 === sha256 : basename(file.storage_url) === basename(place),
  );
}

/** A change that was cut off leaves the file with two names, of which the books know one. */
async function isSecondName(
  folder: string,
  { nlink, ino, dev, size }: Stats,
  stored: readonly StoredFile[],
): Promise<boolean> {
  if (nlink < 2) return false;
  for (const file of stored) {
    if (Number(file.size) !== size) continue;
    const known = await stat(join(folder, file.storage_url)).catch(() => undefined);
    if (known?.ino === ino && known.dev === dev) return true;
  }
  return false;
}

/** The folders in which the tools keep files, with the trash. Read at once: an opening company waits for it. */
function listFiles(folder: string): string[] {
  const entries = ["pieces", "exports", ".trash"].flatMap((name) => {
    const place = join(folder, name);
    return existsSync(place) ? readdirSync(place, { recursive: true, withFileTypes: true }) : [];
  });
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .map((path) => path.split(sep).join("/"));
}

import { mkdir, readdir, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, join, sep } from "node:path";
import type { Company } from "../core/company";
import { digest } from "../core/files";

interface StoredFile {
  readonly storage_url: string;
  readonly sha256: string | null;
  readonly size: number | null;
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
  const files = new Set(await listFiles(folder));
  const missing = stored.filter(({ storage_url }) => !files.has(storage_url));
  for (const path of files) {
    if (known.has(path)) continue;
    const found = await findOwner(join(folder, path), missing);
    if (found) {
      missing.splice(missing.indexOf(found), 1);
      const target = join(folder, found.storage_url);
      await mkdir(dirname(target), { recursive: true });
      await rename(join(folder, path), target);
    } else {
      await removeSecondName(folder, path, stored);
    }
  }
}

/** The missing file that lies here under another name. */
async function findOwner(
  place: string,
  missing: readonly StoredFile[],
): Promise<StoredFile | undefined> {
  if (missing.length === 0) return undefined;
  const { size } = await stat(place);
  const alike = missing.filter((file) => file.size === null || Number(file.size) === size);
  if (alike.length === 0) return undefined;
  const sha256 = await digest(place);
  return alike.find((file) =>
    file.sha256 ? file.sha256 === sha256 : basename(file.storage_url) === basename(place),
  );
}

/** A change that was cut off leaves the file with two names, of which the books know one. */
async function removeSecondName(
  folder: string,
  path: string,
  stored: readonly StoredFile[],
): Promise<void> {
  const { nlink, ino, dev, size } = await stat(join(folder, path));
  if (nlink < 2) return;
  for (const file of stored) {
    if (Number(file.size) !== size) continue;
    const known = await stat(join(folder, file.storage_url)).catch(() => undefined);
    if (known?.ino === ino && known.dev === dev) return rm(join(folder, path));
  }
}

/** The folders in which the tools keep files, with the trash. */
async function listFiles(folder: string): Promise<string[]> {
  const files = await Promise.all(
    ["pieces", "exports", ".trash"].map(async (name) => {
      const entries = await readdir(join(folder, name), {
        recursive: true,
        withFileTypes: true,
      }).catch(() => []);
      return entries
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1));
    }),
  );
  return files.flat().map((path) => path.split(sep).join("/"));
}

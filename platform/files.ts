import { randomUUID } from "node:crypto";
import { createReadStream, existsSync } from "node:fs";
import { mkdir, open, readdir, rename, rm, stat, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

/**
 * How all programs write what a user must find again. A write that was cut short leaves what was there
 * before, and a power cut takes nothing that these functions have ended with.
 */

type Content = string | Uint8Array | AsyncIterable<Uint8Array>;

/** Replaces a file whole, or makes it; it keeps its mode unless a new one is given. */
export async function writeWhole(path: string, content: Content, mode?: number): Promise<void> {
  const kept = mode ?? (await stat(path).catch(() => undefined))?.mode;
  // Beside the file's own name, which may be as long as the system allows.
  const draft = join(dirname(path), `.${randomUUID()}.tmp`);
  await makeNames(path, async () => {
    try {
      await writeFile(draft, content, { flag: "wx", flush: true, mode: kept });
      await renameWhenFree(draft, path);
    } catch (error) {
      await rm(draft, { force: true });
      throw error;
    }
  });
}

export function copyWhole(source: string, target: string): Promise<void> {
  return writeWhole(target, contentOf(source));
}

export async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
}

/** Opens the file only when somebody reads it, who then closes it too. */
export async function* contentOf(path: string): AsyncGenerator<Uint8Array> {
  yield* createReadStream(path, { highWaterMark: 2 ** 20 });
}

/**
 * The path as the disk spells it. Macs write an accent as a sign of its own, and a model that is given
 * such a name writes it with the letter.
 */
export function asSpelt(path: string): string {
  const parent = dirname(path);
  if (parent === path || existsSync(path)) return path;
  const same = join(asSpelt(parent), basename(path));
  const others = ["NFC", "NFD"].map((form) => join(dirname(same), basename(same).normalize(form)));
  return others.find((other) => existsSync(other)) ?? same;
}

/** Makes a folder and those around it that are missing, the first of which it answers. */
export async function makeFolder(path: string, mode?: number): Promise<string | undefined> {
  try {
    return await mkdir(path, { recursive: true, mode });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    // So Node tells of a full disk, and of one that can only be read: a single folder has the reason.
    let first = path;
    // A drive of Windows that is missing has no folder around it.
    while (dirname(first) !== first && !existsSync(dirname(first))) first = dirname(first);
    await mkdir(first, { mode });
    await mkdir(path, { recursive: true, mode });
    return first;
  }
}

/** Gives a file its name, and writes that to disk with the names of the folders that are new. */
export async function makeNames<Result>(
  path: string,
  name: () => Promise<Result>,
): Promise<Result> {
  let folder = dirname(path);
  const first = await makeFolder(folder);
  const result = await name();
  await keepNames(folder);
  while (first && folder !== dirname(first) && folder !== dirname(folder)) {
    folder = dirname(folder);
    await keepNames(folder);
  }
  return result;
}

/** Writes the names in a folder to disk. */
export async function keepNames(folder: string): Promise<void> {
  try {
    const handle = await open(folder, "r");
    await handle.sync().finally(() => handle.close());
  } catch {
    // Windows neither needs nor allows it.
  }
}

/** The same for a folder that was filled, with all that are in it. */
export async function keepAllNames(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (entry.isDirectory()) await keepAllNames(join(folder, entry.name));
  }
  await keepNames(folder);
}

/** Waits for virus scanners, which hold new files for a moment and on Windows keep their names. */
export async function renameWhenFree(from: string, to: string, attempts = 10): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    const { code = "" } = error as NodeJS.ErrnoException;
    if (attempts === 0 || !["EACCES", "EBUSY", "EPERM"].includes(code)) throw error;
    await wait(100);
    await renameWhenFree(from, to, attempts - 1);
  }
}

const full = "Le disque est plein. Libérez de la place, puis recommencez.";
const held =
  "Un fichier ou un dossier est protégé, ou utilisé par un autre programme. Fermez ce programme ou vérifiez vos droits d’accès, puis recommencez.";

/** What a user can do about a file that can't be written, by the system's code. */
export const fileAdvice = {
  ENOSPC: full,
  EDQUOT: full,
  EACCES: held,
  EBUSY: held,
  EPERM: held,
  EROFS: "Ce disque est en lecture seule. Choisissez un autre emplacement.",
} as const;

/**
 * Whether a path leads into the folder of git, where texts can name programs to start. Some disks take
 * other spellings for its name: capitals, signs that aren't seen, blanks and points at its end, and the
 * short names of Windows.
 */
export function isOfGit(path: string): boolean {
  return path
    .replace(/\p{Cf}/gu, "")
    .split(/[\\/]/)
    .some((part) => /^(\.git|git~\d+)[. ]*(:.*)?$/i.test(part));
}

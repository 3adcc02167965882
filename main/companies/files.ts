import { randomUUID } from "node:crypto";
import { mkdir, open, readdir, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

/** Replaces a file whole: a write cut short leaves what was there before. */
export async function replaceFile(path: string, text: string, mode = 0o644): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  // Beside the file's own name, which may be as long as the system allows.
  const draft = join(dirname(path), `.${randomUUID()}.tmp`);
  try {
    const file = await open(draft, "wx", mode);
    try {
      await file.writeFile(text, "utf8");
      await file.sync();
    } finally {
      await file.close();
    }
    await renameWhenFree(draft, path);
    await keepNames(dirname(path));
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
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

/** Writes the names in a folder to disk, so that a power cut undoes no renaming. */
export async function keepNames(folder: string): Promise<void> {
  try {
    const handle = await open(folder, "r");
    await handle.sync().finally(() => handle.close());
  } catch {
    // Windows neither needs nor allows it.
  }
}

/**
 * Does the same for each of many files, a few at a time. Once one fails no other begins, and none
 * is under way any more when this fails.
 */
export async function forEachFile<File>(
  files: readonly File[],
  work: (file: File) => Promise<void>,
): Promise<void> {
  const waiting = files.values();
  let failed = false;
  const take = async () => {
    for (const file of waiting) {
      if (failed) return;
      await work(file).catch((error) => {
        failed = true;
        throw error;
      });
    }
  };
  const ends = await Promise.allSettled([take(), take(), take(), take()]);
  for (const end of ends) if (end.status === "rejected") throw end.reason;
}

const discarded = ".deleted-";

/** Removes a folder that must never be found half removed: it leaves its place first. */
export async function discardFolder(path: string): Promise<void> {
  const parent = dirname(path);
  const target = join(parent, `${discarded}${basename(path)}-${randomUUID()}`);
  await renameWhenFree(path, target).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== "ENOENT") throw error;
  });
  await removeDiscarded(parent);
}

/** What a program still holds open goes another time. */
export async function removeDiscarded(parent: string): Promise<void> {
  const names = await readdir(parent).catch(() => []);
  for (const name of names.filter((name) => name.startsWith(discarded))) {
    const options = { recursive: true, force: true, maxRetries: 3 };
    await rm(join(parent, name), options).catch(() => undefined);
  }
}

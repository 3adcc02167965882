import { randomUUID } from "node:crypto";
import { readdir, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { renameWhenFree } from "../../platform/files";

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

import { randomUUID } from "node:crypto";
import { mkdir, open, readdir, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

/** Replaces a file whole: a write cut short leaves what was there before. */
export async function replaceFile(path: string, text: string, mode = 0o644): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const draft = `${path}.${randomUUID()}.tmp`;
  try {
    const file = await open(draft, "wx", mode);
    try {
      await file.writeFile(text, "utf8");
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(draft, path);
    await keepNames(dirname(path));
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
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

const discarded = ".deleted-";

/**
 * Removes a folder that must never be found half removed: it leaves its place first. What an
 * earlier removal left behind goes too.
 */
export async function discardFolder(path: string): Promise<void> {
  const parent = dirname(path);
  await rename(path, join(parent, `${discarded}${basename(path)}-${randomUUID()}`)).catch(
    (error: NodeJS.ErrnoException) => {
      if (error.code !== "ENOENT") throw error;
    },
  );
  const names = await readdir(parent).catch(() => []);
  for (const name of names.filter((name) => name.startsWith(discarded))) {
    await rm(join(parent, name), { recursive: true, force: true, maxRetries: 3 });
  }
}

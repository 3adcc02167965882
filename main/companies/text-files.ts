import { readdir, readFile, realpath } from "node:fs/promises";
import { join } from "node:path";
import type { FolderEntry } from "../../bridge/companies";
import { writeWhole } from "../../platform/files";

/** Views, reports and exports are plain files, which pages read and write by their path. */

export async function readTextFile(path: string): Promise<string | null> {
  try {
    return await readFile(path, "utf8");
  } catch (error) {
    if (error instanceof Error && "code" in error && error.code === "ENOENT") return null;
    throw error;
  }
}

export async function writeTextFile(path: string, text: string): Promise<void> {
  // A link stays one, and leads to the new text.
  await writeWhole(await realpath(path).catch(() => path), text);
}

export async function listDir(path: string): Promise<FolderEntry[]> {
  const entries = await readdir(path, { withFileTypes: true });
  return entries
    .map((entry) => ({
      name: entry.name,
      path: join(path, entry.name),
      is_dir: entry.isDirectory(),
    }))
    .sort((a, b) => a.name.localeCompare(b.name));
}

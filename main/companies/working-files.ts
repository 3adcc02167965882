import { readdir } from "node:fs/promises";
import { join, sep } from "node:path";

/** Folders that are the application's and not the company's, at the first level only. */
const ownFolders = new Set(["backups", ".git", ".chat-drops"]);

/** The company's files, relative to its working folder; links are neither followed nor listed. */
export async function listWorkingFiles(
  workdir: string,
  folder = "",
  files: string[] = [],
): Promise<string[]> {
  const entries = await readdir(join(workdir, folder), { withFileTypes: true }).catch((error) => {
    // Folders come and go while the agent works.
    if (folder && error.code === "ENOENT") return [];
    throw error;
  });
  for (const entry of entries) {
    const path = join(folder, entry.name);
    if (entry.isFile()) files.push(path);
    else if (entry.isDirectory() && !ownFolders.has(path)) {
      await listWorkingFiles(workdir, path, files);
    }
  }
  return files;
}

/** Whether a path is the folder itself or lies inside it. */
export function isWithin(folder: string, path: string): boolean {
  return path === folder || path.startsWith(folder + sep);
}

import { readdir } from "node:fs/promises";
import type { CompanyFolders } from "../folders";

/** Folders beside the working one, on the same disk, that hold its files for the length of some work. */
export function waitingPrefix(siren: string): string {
  return `.restore-${siren}-`;
}

export async function waitingFiles(folders: CompanyFolders, siren: string): Promise<string[]> {
  const names = await readdir(folders.workingFolders).catch(() => []);
  return names.filter((name) => name.startsWith(waitingPrefix(siren)));
}

import { chmodSync, lstatSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";

/** Folder of the unpacked agent configuration, which exists while the application runs. */
export function runtimeConfigFolder(userData: string): string {
  return join(userData, "ferrolin-config-runtime");
}

export function removeRuntimeConfig(userData: string): void {
  removeTree(runtimeConfigFolder(userData));
}

export function removeTree(path: string): void {
  setTreeModes(path, 0o755, 0o644);
  rmSync(path, { recursive: true, force: true });
}

export function setTreeModes(path: string, folderMode: number, fileMode: number): void {
  if (process.platform === "win32") return;
  const entry = lstatSync(path, { throwIfNoEntry: false });
  if (!entry || entry.isSymbolicLink()) return;
  // Before its entries: they can be reached only while the folder may be read and entered.
  setMode(path, entry.isDirectory() ? folderMode : fileMode);
  if (!entry.isDirectory()) return;
  for (const name of readdirSync(path)) setTreeModes(join(path, name), folderMode, fileMode);
}

function setMode(path: string, mode: number): void {
  try {
    chmodSync(path, mode);
  } catch {}
}

import { lstat, readdir } from "node:fs/promises";
import { basename, join } from "node:path";
import type { PieceFile } from "../../../bridge/companies";
import { digest } from "../../../platform/accounting/core/files";
import { isPieceInFolder } from "../../../platform/file-types";
import { forEachFile } from "../files";

const deepestLevel = 5;

/** Digests of files that have not changed since they were read. */
export type Digests = Map<string, { readonly state: string; readonly sha256: string }>;

/** The piece files of a folder and of those inside it, sorted by path. */
export async function scanPiecesFolder(
  folder: string,
  digests: Digests = new Map(),
): Promise<PieceFile[]> {
  const files: PieceFile[] = [];
  await forEachFile(await listPieces(folder), async (path) => {
    // A file that is gone, or still locked by its writer, comes with a later scan.
    const file = await describe(path, digests).catch(() => undefined);
    if (file) files.push(file);
  });
  return files.sort((a, b) => a.path.localeCompare(b.path));
}

async function listPieces(folder: string, level = 0, paths: string[] = []): Promise<string[]> {
  if (level > deepestLevel) return paths;
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    const path = join(folder, entry.name);
    if (entry.name.startsWith(".")) continue;
    if (entry.isDirectory()) await listPieces(path, level + 1, paths);
    else if (entry.isFile() && isPieceInFolder(entry.name)) paths.push(path);
  }
  return paths;
}

async function describe(path: string, digests: Digests): Promise<PieceFile> {
  const { ino, size, mtimeMs, ctimeMs } = await lstat(path);
  const state = [ino, size, mtimeMs, ctimeMs].join();
  const known = digests.get(path);
  const sha256 = known?.state === state ? known.sha256 : await digest(path);
  digests.set(path, { state, sha256 });
  return { path, filename: basename(path), sha256, mtime_ms: mtimeMs, size };
}

import { existsSync } from "node:fs";
import { readlink, realpath } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, isAbsolute, join, relative, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { asSpelt } from "../../files";

export interface Place {
  /** Where the file really is, links followed. */
  readonly path: string;
  /** As pages write it: relative to the folder of the conversation when it lies there. */
  readonly name: string;
}

/** Models write a path with blanks around it, with "~", or as the address of a file. */
export function meantPath(directory: string, text: string): string {
  if (existsSync(resolve(directory, text))) return text;
  const path = text.trim();
  if (/^file:/i.test(path)) return fileURLToPath(path);
  return path.replace(/^~(?=$|[\\/])/, () => homedir());
}

/**
 * Finds a path, and says whether it lies in one of the folders. Those beside the directory were opened
 * for the pieces in them: that opens nothing that is hidden there, such as settings and keys.
 */
export async function locate(
  directory: string,
  folders: readonly string[],
  path: string,
): Promise<Place & { inside: boolean }> {
  const found = await realPath(asSpelt(resolve(directory, path)));
  const [home, ...roots] = await Promise.all(
    [directory, ...folders].map((folder) => realPath(resolve(folder))),
  );
  const name =
    home !== undefined && contains(home, found)
      ? relative(home, found).replaceAll("\\", "/") || "."
      : found;
  const isOpen = (root: string) =>
    contains(root, found) && (root === home || !isHidden(relative(root, found)));
  return { path: found, name, inside: roots.some(isOpen) };
}

/** Macs and Windows hide two more folders in the one of each user. */
const hidden = /(^|[\\/])(\.[^\\/]|(Library|AppData)([\\/]|$))/i;

export function isHidden(path: string): boolean {
  return hidden.test(path);
}

function contains(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way === "" || (!isAbsolute(way) && way.split(/[\\/]/, 1)[0] !== "..");
}

/** Also of a file that is still to be written. */
async function realPath(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    const parent = dirname(path);
    if (parent === path || !isMissing(error)) throw error;
    const folder = await realPath(parent);
    // What is written through a link to nothing comes into being at its other end.
    const target = await readlink(path).catch(() => undefined);
    return target === undefined ? join(folder, basename(path)) : realPath(resolve(folder, target));
  }
}

function isMissing(error: unknown): boolean {
  return error instanceof Error && "code" in error && error.code === "ENOENT";
}

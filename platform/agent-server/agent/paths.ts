import { readlink, realpath } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, relative, resolve } from "node:path";
import { asSpelt } from "../../files";

export interface Place {
  /** Where the file really is, links followed. */
  readonly path: string;
  /** As pages write it: relative to the folder of the conversation when it lies there. */
  readonly name: string;
}

/** Finds a path that the model gave, and says whether it lies in one of the folders. */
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
  return { path: found, name, inside: roots.some((root) => contains(root, found)) };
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

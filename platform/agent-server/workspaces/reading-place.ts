import { existsSync } from "node:fs";
import { isAbsolute, join, relative, resolve } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

/** Only the accounting tools write there: the books name these files. */
export const ofTheBooks = /^(pieces|exports|\.trash)([\\/]|$)/i;

/** Where a file is read: a workspace has no books, and lacks whatever the company's folder keeps from git. */
export function readingPlace(
  directory: string,
  root: string,
  path: string,
): { directory: string; path: string } {
  const own = { directory, path };
  if (root === directory) return own;
  const place = resolve(directory, path);
  if (wayTo(root, place) !== undefined) return { directory: root, path };
  const way = wayTo(directory, place);
  if (way === undefined || (existsSync(place) && !ofTheBooks.test(way))) return own;
  return existsSync(join(root, way)) ? { directory: root, path: way } : own;
}

/** The same for a file that a message names by its address. */
export function readingAddress(directory: string, root: string, address: string): string {
  if (root === directory || !/^file:\/\/\//.test(address)) return address;
  const url = new URL(address);
  const place = readingPlace(directory, root, fileURLToPath(url));
  const { href } = pathToFileURL(resolve(place.directory, place.path));
  return href + url.search;
}

function wayTo(folder: string, path: string): string | undefined {
  const way = relative(folder, path);
  return isAbsolute(way) || way.split(/[\\/]/, 1)[0] === ".." ? undefined : way;
}

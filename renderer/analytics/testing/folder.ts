/*
 * Serves the file platform from a plain record of path to text, where folders exist only as
 * prefixes of the paths.
 */
import type { FilePlatform } from "../factory/records";

/** A working folder in memory; `written` hears of every text. */
export function folderInMemory(
  files: Record<string, string>,
  written: (path: string) => void = () => {},
): FilePlatform {
  return {
    readTextFile: async (path) => files[path] ?? null,
    writeTextFile: async (path, text) => {
      written(path);
      files[path] = text;
    },
    deleteFile: async (path) => {
      delete files[path];
    },
    listDir: async (folder) => {
      const names = Object.keys(files)
        .filter((path) => path.startsWith(`${folder}/`))
        .map((path) => path.slice(folder.length + 1).split("/"));
      // Files below one subfolder share a first part and merge here: `a/b/x` and `a/b/y`, listed
      // from `a`, give one entry `b`.
      const kinds = new Map(names.map(([name = "", ...rest]) => [name, rest.length > 0]));
      return [...kinds].map(([name, is_dir]) => ({ name, path: `${folder}/${name}`, is_dir }));
    },
  };
}

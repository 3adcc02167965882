/*
 * Chooses the name of an icon from a path alone, without looking at the disk. Lists of names for
 * each icon are turned round once, at load, into maps from name to icon. A lookup then cuts the
 * path down to its last part in lower case and tries candidates in order, the most exact first,
 * with a default at the end.
 */
import names from "./file-icon-names.json";

/** Which icon each known name has, from lists of names for each icon. */
const byName = (lists: Record<string, string[]>): ReadonlyMap<string, string> =>
  new Map(Object.entries(lists).flatMap(([icon, keys]) => keys.map((key) => [key, icon] as const)));

/**
 * Keys have to be in lower case, since lookups are. If two icons list the same name, the later one
 * gets it.
 */
export const ICON_MAPS = {
  fileNames: byName(names.fileNames),
  fileExtensions: byName(names.fileExtensions),
  folderNames: byName(names.folderNames),
  defaults: { file: "Document", folder: "Folder", folderOpen: "FolderOpen" },
} as const;

/**
 * Empty parts are dropped, so "Src/" gives "Src"; an empty path gives an empty name.
 */
const basenameOf = (path: string) =>
  path.replaceAll("\\", "/").split("/").filter(Boolean).at(-1) ?? "";

/**
 * Lets one entry serve several spellings: a folder "github" also finds an entry ".github". It
 * doesn't work the other way round, as nothing is cut from the name.
 */
function folderNameVariants(name: string) {
  const key = name.toLowerCase();
  return [key, `.${key}`, `_${key}`, `__${key}__`];
}

/** The name and what follows each of its dots, longest first. */
function dottedSuffixesDesc(name: string) {
  // "app.js.map" gives "app.js.map", "js.map" and "map", so an entry for "js.map" wins over one
  // for "map".
  const key = name.toLowerCase();
  const suffixes = [key];
  for (let dot = key.indexOf("."); dot !== -1; dot = key.indexOf(".", dot + 1)) {
    // A dot at the very end has nothing after it: "notes." gives just itself.
    if (dot < key.length - 1) suffixes.push(key.slice(dot + 1));
  }
  return suffixes;
}

const toOpenVariant = (icon: string) =>
  icon.startsWith("Folder") && !icon.endsWith("Open") ? `${icon}Open` : icon;

/**
 * The order of the candidates decides, not that of the table.
 */
const firstHit = (table: ReadonlyMap<string, string>, candidates: readonly string[]) =>
  candidates.map((name) => table.get(name)).find((icon) => icon !== undefined);

export function chooseIconName(path: string, type: string, expanded = false): string {
  const name = basenameOf(path).toLowerCase();
  const { fileNames, fileExtensions, folderNames, defaults } = ICON_MAPS;
  if (type === "directory") {
    const icon = firstHit(folderNames, folderNameVariants(name));
    if (!icon) return expanded ? defaults.folderOpen : defaults.folder;
    return expanded ? toOpenVariant(icon) : icon;
  }
  // Whatever isn't a "directory" is treated as a file. A full name goes before any ending.
  return fileNames.get(name) ?? firstHit(fileExtensions, dottedSuffixesDesc(name)) ?? defaults.file;
}

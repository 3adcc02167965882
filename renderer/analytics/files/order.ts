/** How a directory's files and folders are ordered; other fields of the order file stay as they are. */
export interface AnalyticsOrder {
  readonly files?: readonly string[];
  readonly folders?: readonly string[];
}

interface Filed {
  readonly path: string;
  readonly folder: string;
}

/** Those that a list names come first, in its order; the others stay in theirs. */
function inOrder<Item>(
  items: readonly Item[],
  names: readonly string[],
  nameOf: (item: Item) => string,
) {
  // Of a name that stands there twice the first place counts.
  const rank = new Map(names.map((name, index) => [name, index] as const).reverse());
  const rankOf = (item: Item) => rank.get(nameOf(item)) ?? names.length;
  return [...items].sort((a, b) => rankOf(a) - rankOf(b));
}

export const applyOrder = <Entry extends Filed>(
  entries: readonly Entry[],
  paths: readonly string[] = [],
) => inOrder(entries, paths, ({ path }) => path);

/** Folders without files are kept by their name in the order file alone. */
export const applyFolderOrder = (found: readonly string[], names: readonly string[] = []) => [
  ...new Set([...names, ...found]),
];

/** Files stand with their folder; those without one come last. */
export function byFolder<Entry extends Filed>(
  entries: readonly Entry[],
  folders: readonly string[],
): Entry[] {
  const rankOf = ({ folder }: Entry) =>
    folders.includes(folder) ? folders.indexOf(folder) : folders.length;
  return [...entries].sort((a, b) => rankOf(a) - rankOf(b) || a.folder.localeCompare(b.folder));
}

type Direction = "up" | "down";

function swapped<Item>(items: readonly Item[], index: number, direction: Direction) {
  const other = index + (direction === "up" ? -1 : 1);
  const [item, neighbour] = [items[index], items[other]];
  if (item === undefined || neighbour === undefined) return undefined;
  return { neighbour, items: items.with(index, neighbour).with(other, item) };
}

/** Nothing when the file is at the end of its folder. */
export function moveEntryInOrder<Entry extends Filed>(
  entries: readonly Entry[],
  path: string,
  direction: Direction,
): Entry[] | undefined {
  const index = entries.findIndex((entry) => entry.path === path);
  const moved = swapped(entries, index, direction);
  return moved && moved.neighbour.folder === entries[index]?.folder ? moved.items : undefined;
}

export const moveFolderInOrder = (
  names: readonly string[],
  name: string,
  direction: Direction,
): string[] | undefined => swapped(names, names.indexOf(name), direction)?.items;

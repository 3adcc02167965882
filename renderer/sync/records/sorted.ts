interface Identified {
  readonly id: string;
}

/** Every list of records is sorted by id, so that one search finds a record or its place. */
export function searchById<Item extends Identified>(
  list: readonly Item[],
  id: string,
): { found: boolean; index: number } {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if ((list[middle] as Item).id < id) low = middle + 1;
    else high = middle;
  }
  return { found: list[low]?.id === id, index: low };
}

export const byId = (a: Identified, b: Identified) => (a.id < b.id ? -1 : Number(a.id > b.id));

export function sortById<Item extends Identified>(list: readonly Item[]): Item[] {
  return list.filter((item) => item.id).sort(byId);
}

/** The list with the record put in its place, over an older one of its id. */
export function withRecord<Item extends Identified>(list: readonly Item[], item: Item): Item[] {
  const { found, index } = searchById(list, item.id);
  return list.toSpliced(index, found ? 1 : 0, item);
}

/** Both lists as one; where both know a record, the second one's counts. */
export function mergeById<Item extends Identified>(
  first: readonly Item[],
  second: readonly Item[],
): Item[] {
  const merged = new Map(first.map((item) => [item.id, item]));
  for (const item of second) merged.set(item.id, item);
  return [...merged.values()].sort(byId);
}

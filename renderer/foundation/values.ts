export type Fields = Readonly<Record<string, unknown>>;

/** Whether a value from outside has fields to look at; a list has none. */
export const isRecord = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** What a field from outside holds, or the empty value of its kind. */
export const recordOf = (value: unknown): Fields => (isRecord(value) ? value : {});
export const listOf = <Item = unknown>(value: unknown): readonly Item[] =>
  Array.isArray(value) ? value : [];
export const textOf = (value: unknown, fallback = "") => String(value ?? fallback);
export const numberOf = (value: unknown) => Number(value ?? 0);

/** For fields where an empty text says nothing. */
export const textOrNull = (value: unknown) => (value ? String(value) : null);

export const errorText = (error: unknown) =>
  error instanceof Error ? error.message : String(error);

export const sameList = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((item, index) => item === b[index]);

/** The items under each key, both in the order in which they come. */
export function groupBy<Item>(
  items: Iterable<Item>,
  keyOf: (item: Item) => string,
): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

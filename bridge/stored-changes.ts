import { type Fields, isRecord } from "../platform/unknown";

/**
 * What one window changed of a value that all windows store: the rest stays as the others left it.
 * The path names the field, through the records around it; it is empty for the value itself.
 */
export type StoredChange = { readonly path: readonly string[] } & (
  | { readonly value?: unknown }
  | {
      /** The items that the window knew of a list, then those that it has now, in their order. */
      readonly known: readonly string[];
      readonly order: readonly string[];
      /** Those that are new or changed. */
      readonly items: readonly unknown[];
    }
);

/** Items that carry an id stay the same item when they change. */
const nameOf = (item: unknown): string =>
  isRecord(item) && typeof item.id === "string" ? item.id : (JSON.stringify(item) ?? "");

const isPartOfText = (item: unknown) => isRecord(item) && item.type === "text";

const fieldsOf = (...records: Fields[]) => new Set(records.flatMap(Object.keys));

function same(a: unknown, b: unknown): boolean {
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => same(item, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return a === b;
  return [...fieldsOf(a, b)].every((field) => same(a[field], b[field]));
}

export function changesBetween(
  before: unknown,
  after: unknown,
  path: readonly string[] = [],
): StoredChange[] {
  if (same(before, after)) return [];
  if (isRecord(before) && isRecord(after)) {
    return [...fieldsOf(before, after)].flatMap((field) =>
      changesBetween(before[field], after[field], [...path, field]),
    );
  }
  if (!Array.isArray(before) || !Array.isArray(after)) return [{ path, value: after }];
  const known = new Map(before.map((item) => [nameOf(item), item]));
  const items = after.filter((item) => !same(item, known.get(nameOf(item))));
  return [{ path, known: [...known.keys()], order: after.map(nameOf), items }];
}

export function applyChange(stored: unknown, change: StoredChange): unknown {
  const [field, ...path] = change.path;
  if (field !== undefined) {
    const record = isRecord(stored) ? stored : {};
    return { ...record, [field]: applyChange(record[field], { ...change, path }) };
  }
  if (!("order" in change)) return change.value;
  const held: readonly unknown[] = Array.isArray(stored) ? stored : [];
  const present = new Map([...held, ...change.items].map((item) => [nameOf(item), item]));
  const own = new Set([...change.known, ...change.order]);
  // Two texts in one would be neither: the last one written stands.
  const isText = change.items.some(isPartOfText);
  const others = isText ? [] : [...present.keys()].filter((name) => !own.has(name));
  return [...change.order, ...others].flatMap((name) =>
    present.has(name) ? [present.get(name)] : [],
  );
}

/** The stored text with the changes in it, or nothing where no readable value is stored. */
export function changedText(
  stored: string | null,
  changes: readonly StoredChange[],
): string | undefined {
  if (stored === null) return undefined;
  try {
    return JSON.stringify(changes.reduce(applyChange, JSON.parse(stored)));
  } catch {
    return undefined;
  }
}

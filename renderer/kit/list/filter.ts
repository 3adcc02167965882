import fuzzysort from "fuzzysort";
import { findsWords, typedSigns, wordsText } from "../plain-text";

export interface ListGroup<Item> {
  /** Empty for the group without a header. */
  category: string;
  items: Item[];
}

export interface FilterRules<Item> {
  /** Fields that the typed text is matched with, nested ones with dots; left out for texts. */
  filterKeys?: readonly string[] | undefined;
  /** Items that stay whatever is typed. */
  skipFilter?: ((item: Item) => boolean) | undefined;
}

export interface GroupRules<Item> {
  groupBy?: ((item: Item) => string) | undefined;
  sortBy?: ((a: Item, b: Item) => number) | undefined;
  sortGroupsBy?: ((a: ListGroup<Item>, b: ListGroup<Item>) => number) | undefined;
}

fuzzysort.remap(typedSigns);

// The library keeps ten good matches unless told otherwise.
const ALL = { limit: Number.POSITIVE_INFINITY, threshold: 0 };

function scoresOf<Item>(needle: string, items: Item[], keys: readonly string[] | undefined) {
  if (!keys && items.every((item) => typeof item === "string")) {
    const found = fuzzysort.go(needle, items, ALL);
    return new Map<unknown, number>(found.map(({ target, score }) => [target, score]));
  }
  const found = fuzzysort.go(needle, items, { ...ALL, keys: [...(keys ?? [])] });
  return new Map<unknown, number>(found.map(({ obj, score }) => [obj, score]));
}

const valueAt = (item: unknown, key: string) =>
  key.split(".").reduce<unknown>((value, part) => Object(value)[part], item);

/** The words that are matched, as all searches read them. */
const wordsOf = (item: unknown, keys: readonly string[] = []) =>
  wordsText(
    typeof item === "string" ? item : keys.map((key) => valueAt(item, key) ?? "").join(" "),
  );

/**
 * Whatever holds the typed words, also in the singular, comes before what has their letters alone. Best first;
 * equally good ones in their given order, which the library does not keep.
 */
function match<Item>(needle: string, items: Item[], keys: readonly string[] | undefined): Item[] {
  const scores = scoresOf(needle, items, keys);
  const holdsWords = findsWords(needle);
  const worded = new Set(items.filter((item) => holdsWords(wordsOf(item, keys))));
  const score = (item: Item) => scores.get(item) ?? 0;
  return items
    .filter((item) => worded.has(item) || scores.has(item))
    .sort((a, b) => Number(worded.has(b)) - Number(worded.has(a)) || score(b) - score(a));
}

/** The items that match, best first, and behind them those that are never filtered. */
export function filterItems<Item>(items: Item[], text: string, rules: FilterRules<Item>): Item[] {
  if (!text) return items;
  const skipped = items.filter((item) => rules.skipFilter?.(item));
  const others = skipped.length > 0 ? items.filter((item) => !rules.skipFilter?.(item)) : items;
  return [...match(text.toLowerCase(), others, rules.filterKeys), ...skipped];
}

/** Groups in the order of their first items, so that the best match comes first. */
export function groupItems<Item>(
  items: readonly Item[],
  rules: GroupRules<Item>,
): ListGroup<Item>[] {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const category = rules.groupBy?.(item) ?? "";
    const group = groups.get(category);
    if (group) group.push(item);
    else groups.set(category, [item]);
  }
  const records = [...groups].map(([category, members]) => ({
    category,
    items: rules.sortBy ? members.sort(rules.sortBy) : members,
  }));
  return rules.sortGroupsBy ? records.sort(rules.sortGroupsBy) : records;
}

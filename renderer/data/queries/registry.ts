import { createCurrentReads } from "../../foundation/current-reads";

/** Names a read: its kind first, then what it reads. */
export type QueryKey = readonly unknown[];

export interface QueryEntry {
  key: QueryKey;
  reload: () => Promise<unknown>;
}

export type QueryRegistry = Map<string, QueryEntry>;

export const serializeTolvoPgQueryKey = (key: QueryKey) => JSON.stringify(key);

export const isTolvoPgQueryMatch = (key: QueryKey, prefix: QueryKey) =>
  prefix.length <= key.length && prefix.every((part, index) => part === key[index]);

export function registerTolvoQueryReload(
  registry: QueryRegistry,
  id: string,
  key: QueryKey,
  reload: QueryEntry["reload"],
): QueryEntry {
  const entry = registry.get(id) ?? { key, reload };
  registry.set(id, Object.assign(entry, { key, reload }));
  return entry;
}

const reloads = createCurrentReads(({ reload }: QueryEntry) => reload());

export const isReloading = reloads.isRunning;

/** One run at a time; any number of changes during it make exactly one more pass. */
export const runTolvoQueryReload = (
  entry: QueryEntry,
  { revalidate }: { readonly revalidate: boolean },
) => reloads.start(entry, revalidate);

/** The same text for records with the same fields, in whatever order. */
export function stableStringifyTolvoPg(value: unknown): string {
  if (value === undefined) return "undefined";
  if (Array.isArray(value)) return `[${value.map(stableStringifyTolvoPg).join(",")}]`;
  if (typeof value !== "object" || value === null) return JSON.stringify(value);
  const fields = Object.entries(value)
    .sort(([left], [right]) => left.localeCompare(right))
    .map(([name, field]) => `${JSON.stringify(name)}:${stableStringifyTolvoPg(field)}`);
  return `{${fields.join(",")}}`;
}

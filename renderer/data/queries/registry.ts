/** Names a read: its kind first, then what it reads. */
export type QueryKey = readonly unknown[];

export interface QueryEntry {
  key: QueryKey;
  reload: () => Promise<unknown>;
  running?: Promise<unknown>;
  /** Whether the books changed during the run: what it reads may be old already. */
  pending: boolean;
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
  const entry = registry.get(id) ?? { key, reload, pending: false };
  registry.set(id, Object.assign(entry, { key, reload }));
  return entry;
}

async function reloadUntilCurrent(entry: QueryEntry): Promise<unknown> {
  for (;;) {
    entry.pending = false;
    const outcome = await entry.reload().then(
      (result) => () => result,
      (error: unknown) => () => {
        throw error;
      },
    );
    if (entry.pending) continue;
    entry.running = undefined;
    return outcome();
  }
}

/** One run at a time; any number of changes during it make exactly one more pass. */
export function runTolvoQueryReload(
  entry: QueryEntry,
  { revalidate }: { readonly revalidate: boolean },
): Promise<unknown> {
  if (entry.running) {
    if (revalidate) entry.pending = true;
    return entry.running;
  }
  entry.running = reloadUntilCurrent(entry);
  return entry.running;
}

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

import { createSignal } from "solid-js";
import { isTolvoPgQueryMatch, serializeTolvoPgQueryKey } from "../data/queries/registry";
import { listen } from "../foundation/window-events";

type QueryKey = readonly string[];

interface Entry {
  readonly key: QueryKey;
  readonly load: Promise<unknown>;
}

const cache = new Map<string, Entry>();
const [version, setVersion] = createSignal(0);

/** Grows whenever something was forgotten: tabs that read it read their company again. */
export const settingsCacheVersion = version;

/** What a tab shows, read once and shared until the books change. A failed read isn't kept. */
export function loadTolvoSettingsQuery<Value>(
  key: QueryKey,
  load: () => Promise<Value>,
): Promise<Value> {
  const id = serializeTolvoPgQueryKey(key);
  const known = cache.get(id);
  if (known) return known.load as Promise<Value>;
  const entry: Entry = { key, load: load() };
  cache.set(id, entry);
  const forget = () => {
    if (cache.get(id) === entry) cache.delete(id);
  };
  entry.load.then((value) => {
    if (value === undefined) forget();
  }, forget);
  return entry.load as Promise<Value>;
}

export function invalidateTolvoSettingsQueries(prefix: QueryKey = []): void {
  for (const [id, { key }] of cache) if (isTolvoPgQueryMatch(key, prefix)) cache.delete(id);
  setVersion((current) => current + 1);
}

if (typeof window !== "undefined") {
  listen("tolvo-db-changed", () => invalidateTolvoSettingsQueries());
}

import { createRoot, getOwner, onCleanup } from "solid-js";

/**
 * One item for each key, shared by all who ask for it. It has a scope of its own that ends with its
 * last reference, so that no caller's end takes it from the others.
 */
export function createRefCountMap<Key, Item>(
  create: (key: Key) => Item,
  remove?: (identity: unknown) => void,
  identity: (key: Key) => unknown = (key) => key,
) {
  const items = new Map<unknown, { item: Item; count: number; dispose: () => void }>();

  return function get(key: Key): Item {
    const id = identity(key);
    const held =
      items.get(id) ??
      createRoot((dispose) => ({ item: create(key), count: 0, dispose }), getOwner());
    items.set(id, held);
    held.count++;
    onCleanup(() => {
      held.count--;
      if (held.count > 0) return;
      items.delete(id);
      held.dispose();
      remove?.(id);
    });
    return held.item;
  };
}

interface ScopedCacheOptions<Key, Value> {
  readonly ttlMs?: number;
  readonly maxEntries?: number;
  readonly dispose?: (value: Value, key: Key) => void;
  readonly now?: () => number;
  readonly identity?: (key: Key) => unknown;
}

/** Keeps values for a while after their last use, the least recently used one going first. */
export function createScopedCache<Key, Value>(
  create: (key: Key) => Value,
  options: ScopedCacheOptions<Key, Value> = {},
) {
  const { ttlMs, maxEntries = Number.POSITIVE_INFINITY, dispose, now = Date.now } = options;
  const { identity = (key) => key } = options;
  const entries = new Map<unknown, { key: Key; value: Value; touched: number }>();

  function remove(id: unknown): Value | undefined {
    const entry = entries.get(id);
    if (!entry) return undefined;
    entries.delete(id);
    dispose?.(entry.value, entry.key);
    return entry.value;
  }

  function sweep() {
    if (ttlMs === undefined) return;
    for (const [id, { touched }] of entries) if (now() - touched >= ttlMs) remove(id);
  }

  return {
    get(key: Key): Value {
      sweep();
      const id = identity(key);
      const { value } = entries.get(id) ?? { value: create(key) };
      entries.delete(id);
      entries.set(id, { key, value, touched: now() });
      for (const oldest of entries.keys()) {
        if (entries.size <= maxEntries) break;
        remove(oldest);
      }
      return value;
    },
    peek(key: Key): Value | undefined {
      sweep();
      return entries.get(identity(key))?.value;
    },
    delete: (key: Key) => remove(identity(key)),
    clear() {
      for (const id of [...entries.keys()]) remove(id);
    },
  };
}

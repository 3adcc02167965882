/*
 * Keeps scroll positions in memory by session key and tab, and passes them on for storing after a
 * pause. A key is seeded from the stored snapshot before it is read or written, since a flush
 * hands over the key's whole set of positions. A pending timer marks a key as unsaved, and
 * flushing depends on that mark.
 */
import { untrack } from "solid-js";
import { createStore, produce } from "solid-js/store";

export interface ScrollPosition {
  readonly x: number;
  readonly y: number;
}

export type ScrollPositions = Readonly<Record<string, ScrollPosition>>;

/** Holds the scroll positions of each session's tabs, and has them stored once the user rests. */
export function createScrollPersistence({
  debounceMs = 200,
  getSnapshot,
  onFlush,
}: {
  debounceMs?: number;
  getSnapshot: (key: string) => ScrollPositions | undefined;
  onFlush: (key: string, positions: ScrollPositions) => void;
}) {
  const [cache, setCache] = createStore<Record<string, Record<string, ScrollPosition>>>({});
  /** One for each key with positions that aren't stored. */
  const timers = new Map<string, ReturnType<typeof setTimeout>>();

  function forgetTimer(key: string): boolean {
    clearTimeout(timers.get(key));
    // The result says whether anything was waiting, so flush passes nothing on for a key that is
    // already stored.
    return timers.delete(key);
  }
  function flush(key: string) {
    if (forgetTimer(key)) onFlush(key, { ...cache[key] });
  }

  /** Starts from what is stored, which may become known late. */
  function seed(key: string) {
    const stored = Object.entries(getSnapshot(key) ?? {}).filter(([, position]) => position);
    const held = untrack(() => cache[key]);
    // Positions held here are newer than the stored ones and stay. An empty set is filled again
    // once the snapshot has something.
    if (held && (Object.keys(held).length > 0 || stored.length === 0)) return;
    setCache(key, Object.fromEntries(stored.map(([tab, { x, y }]) => [tab, { x, y }])));
  }

  return {
    seed,
    scroll: (key: string, tab: string): ScrollPosition | undefined => {
      seed(key);
      return cache[key]?.[tab] ?? getSnapshot(key)?.[tab];
    },
    setScroll(key: string, tab: string, { x, y }: ScrollPosition) {
      seed(key);
      const held = cache[key]?.[tab];
      // Scrolling to the same place starts no timer and so causes no write.
      if (held?.x === x && held.y === y) return;
      setCache(key, tab, { x, y });
      forgetTimer(key);
      timers.set(
        key,
        setTimeout(() => flush(key), debounceMs),
      );
    },
    flushAll() {
      // Copies the keys first, because flush removes them from the map on the way.
      for (const key of [...timers.keys()]) flush(key);
    },
    drop(keys: readonly string[]) {
      // A timer left running would later flush the dropped key and store it again.
      for (const key of keys) forgetTimer(key);
      setCache(
        produce((all) => {
          for (const key of keys) delete all[key];
        }),
      );
    },
    dispose() {
      // Discards what is waiting; call flushAll beforehand if it should be stored.
      for (const key of [...timers.keys()]) forgetTimer(key);
    },
  };
}

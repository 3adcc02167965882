export const MAX_DIR_STORES = 30;
export const DIR_IDLE_TTL_MS = 20 * 60 * 1000;

/** Which folders' stores to give up: the idle ones, and the least used beyond the most allowed. */
export function pickDirectoriesToEvict(input: {
  stores: readonly string[];
  lastAccess: ReadonlyMap<string, number>;
  pinned: ReadonlySet<string>;
  max: number;
  ttl: number;
  now: number;
}): string[] {
  const { stores, lastAccess, pinned, max, ttl, now } = input;
  const accessed = (key: string) => lastAccess.get(key) ?? 0;
  let overflow = Math.max(0, stores.length - max);
  return stores
    .filter((key) => !pinned.has(key))
    .sort((a, b) => accessed(a) - accessed(b))
    .filter((key) => {
      const chosen = now - accessed(key) >= ttl || overflow > 0;
      if (chosen && overflow > 0) overflow--;
      return chosen;
    });
}

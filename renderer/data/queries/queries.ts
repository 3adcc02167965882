import { ReactiveMap } from "@solid-primitives/map";
import { untrack } from "solid-js";
import {
  isTolvoPgQueryMatch,
  type QueryEntry,
  type QueryKey,
  type QueryRegistry,
  registerTolvoQueryReload,
  runTolvoQueryReload,
  serializeTolvoPgQueryKey,
} from "./registry";

/** How the read under a key goes. */
interface QueryState {
  /** The first load, without data to show yet. */
  readonly loading: boolean;
  /** A load while data are shown. */
  readonly revalidating: boolean;
  readonly error?: string;
  /** Time of the last success. */
  readonly updatedAt?: number;
}

const atRest = { loading: false, revalidating: false };

/** The reads that follow the books, and how each of them goes. */
export function createQueries() {
  const registry: QueryRegistry = new Map();
  const states = new ReactiveMap<string, QueryState>();

  const change = (key: QueryKey, state: QueryState) => {
    const id = serializeTolvoPgQueryKey(key);
    const updatedAt = untrack(() => states.get(id)?.updatedAt);
    states.set(id, { ...(updatedAt && { updatedAt }), ...state });
  };

  return {
    queryState: (key: QueryKey) => states.get(serializeTolvoPgQueryKey(key)),
    registerQuery: (key: QueryKey, reload: QueryEntry["reload"]): QueryEntry =>
      registerTolvoQueryReload(registry, serializeTolvoPgQueryKey(key), key, reload),
    /** Reads again what stands under one of the keys' beginnings. */
    async revalidateQueries(prefixes: readonly QueryKey[]): Promise<void> {
      const matching = [...registry.values()].filter(({ key }) =>
        prefixes.some((prefix) => isTolvoPgQueryMatch(key, prefix)),
      );
      await Promise.allSettled(
        matching.map((entry) => runTolvoQueryReload(entry, { revalidate: true })),
      );
    },

    started: (key: QueryKey, hasData: boolean) =>
      change(key, { loading: !hasData, revalidating: hasData }),
    succeeded: (key: QueryKey) => change(key, { ...atRest, updatedAt: Date.now() }),
    failed: (key: QueryKey, error: string) => change(key, { ...atRest, error }),
    reset() {
      registry.clear();
      states.clear();
    },
  };
}

export type Queries = ReturnType<typeof createQueries>;

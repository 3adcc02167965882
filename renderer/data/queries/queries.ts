import { ReactiveMap } from "@solid-primitives/map";
import { createCurrentReads } from "../../foundation/current-reads";
import { errorText } from "../../foundation/values";
import { createKnown, type Known } from "../known";

/** Names what is read: its kind first, then which one. */
export type QueryKey = readonly unknown[];

/** How the read under a key goes. */
interface QueryState {
  /** The first load, without data to show yet. */
  readonly loading: boolean;
  /** A load while data are shown. */
  readonly revalidating: boolean;
  readonly error?: string;
  /** Time of the last success. */
  readonly updatedAt?: number | undefined;
}

interface Query<Value = unknown> extends Known<Value> {
  readonly key: QueryKey;
  /** Whether it is read again after each change of the books. */
  isFollowed(): boolean;
}

interface KindOptions<Value> {
  readonly onAnswer?: (value: Value, id: string) => void;
  /** What nobody shows is read when it is opened. */
  readonly isShown?: (id: string) => boolean;
}

const startsWith = (key: QueryKey, prefix: QueryKey) =>
  prefix.length <= key.length && prefix.every((part, index) => part === key[index]);

/** What a session's screens share by key, so that whoever changes the books can wait for it. */
export function createQueries() {
  const queries = new ReactiveMap<string, Query>();
  const reads = createCurrentReads((query: Query) => query.read());

  return {
    /** Things of one kind, by their id. Nothing is asked before `renew`. */
    createKind<Value>(
      kind: string,
      load: (id: string) => Promise<Value>,
      { onAnswer, isShown = () => true }: KindOptions<Value> = {},
    ) {
      const things = new Map<string, Query<Value>>();
      return (id: string): Query<Value> => {
        const before = things.get(id);
        if (before) return before;
        const key = [kind, id];
        const name = JSON.stringify(key);
        const known = createKnown(
          () => load(id),
          (value) => onAnswer?.(value, id),
        );
        const thing = { ...known, key, isFollowed: () => known.wasAsked() && isShown(id) };
        things.set(id, thing);
        queries.set(name, thing);
        return thing;
      };
    },
    /** Shares a read that is under way. News since it began make one more. */
    renew: (query: Query, isNews = !query.isCurrent()) => reads.start(query, isNews),
    /** Reads again what stands under one of the keys' beginnings. */
    async revalidateQueries(prefixes: readonly QueryKey[]): Promise<void> {
      const matching = [...queries.values()].filter(
        ({ key, isFollowed }) => prefixes.some((prefix) => startsWith(key, prefix)) && isFollowed(),
      );
      await Promise.all(matching.map((query) => reads.start(query, true)));
    },
    reset() {
      for (const query of queries.values()) query.forget();
    },

    queryState(key: QueryKey): QueryState | undefined {
      const query = queries.get(JSON.stringify(key));
      const { isReading, readAt, failure } = query?.status() ?? {};
      if (!isReading && !readAt && !failure) return undefined;
      const hasData = query?.value() !== undefined;
      return {
        loading: isReading === true && !hasData,
        revalidating: isReading === true && hasData,
        updatedAt: readAt,
        ...(failure && !isReading && { error: errorText(failure.reason) }),
      };
    },
    registerQuery(key: QueryKey, reload: () => Promise<unknown>): void {
      const name = JSON.stringify(key);
      queries.set(name, { ...createKnown(reload), key, isFollowed: () => true });
    },
  };
}

export type Queries = ReturnType<typeof createQueries>;

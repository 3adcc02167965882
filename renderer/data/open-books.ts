import type { Accessor } from "solid-js";
import { usePlatform } from "../foundation/platform/context";
import type { Sql } from "../foundation/sql";
import { useServerSDK } from "../sync/bundles/contexts";
import { useAuthFetcher } from "./calls/auth-fetcher";
import { type BooksRoad, createToolCalls, type ToolCalls } from "./calls/tool-calls";
import { createMutationRunner, type MutationRunner } from "./mutations/runner";
import { createReading, type Reading } from "./reading";

type MaybeAccessor<Value> = Value | Accessor<Value>;

/** A company's books, as every screen reaches them: in a session by `useDatabase()`. */
export interface OpenBooks extends ToolCalls, Pick<MutationRunner, "runMutation" | "isPending"> {
  readonly directory: string;
  /** What a screen shows, read again whenever the books change. All that read under one name share it. */
  reading<Value>(
    name: MaybeAccessor<string>,
    load: () => Promise<Value>,
  ): Reading<Value, OpenBooks>;
  /** The same for the rows of a statement; nothing is asked while there is none. */
  rows<Row extends object>(
    statement: MaybeAccessor<Sql<Row> | undefined>,
  ): Reading<readonly Row[], OpenBooks>;
}

const accessorOf = <Value extends string | undefined>(value: MaybeAccessor<Value>) =>
  typeof value === "function" ? value : () => value;

/** Puts what screens read beside the calls that it is read by. */
export function withReadings(calls: Omit<OpenBooks, "reading" | "rows">): OpenBooks {
  const books: OpenBooks = {
    ...calls,
    reading: (name, load) => createReading(() => books, accessorOf(name), load),
    rows: <Row extends object>(statement: MaybeAccessor<Sql<Row> | undefined>) =>
      createReading(
        () => books,
        accessorOf(statement),
        ({ query }, asked) => query(asked as Sql<Row>),
      ),
  };
  return books;
}

/** The books for screens outside of the company's session: they are called for none. */
export function openBooks(road: BooksRoad): OpenBooks {
  const runner = createMutationRunner(
    { revalidateQueries: async () => {} },
    // The session's screens have to read again too.
    { followedKeys: () => [], closed: () => true },
  );
  const page = { boundSessionId: () => null, currentChange: runner.currentChange };
  return withReadings({
    directory: road.sdk.directory,
    ...createToolCalls(road, page),
    runMutation: runner.runMutation,
    isPending: runner.isPending,
  });
}

export function useOpenBooks(): (directory: string) => OpenBooks {
  const platform = usePlatform();
  const fetch = useAuthFetcher();
  const { url } = useServerSDK();
  return (directory) => openBooks({ fetch, platform, sdk: { directory, url } });
}

import {
  type Accessor,
  createEffect,
  createMemo,
  createSignal,
  on,
  onCleanup,
  untrack,
} from "solid-js";
import { createPace } from "../foundation/pace";
import { booksVersion, createKnown, type Known, NEVER, readOnce } from "./known";
import { plainReason } from "./plain-reason";

interface Place {
  readonly directory: string;
}

export interface Reading<Value = unknown, Books extends Place = Place>
  extends Pick<Known<Value>, "value" | "asked"> {
  readonly books: Accessor<Books | undefined>;
  readonly name: Accessor<string | undefined>;
  /** Why the last read failed. */
  failure(): string | undefined;
  /** Whether the first answer is still to come. */
  isWaiting(): boolean;
  retry(): void;
  /** Resolves when what was asked for last has come or failed. */
  arrived(): Promise<void>;
}

/**
 * What a screen shows of a company's books, read again whenever they change. Another company, or another
 * name, begins with nothing.
 */
export function createReading<Value, Books extends Place>(
  books: Accessor<Books | undefined>,
  /** Nothing is asked while there is none. */
  name: Accessor<string | undefined>,
  load: (books: Books, name: string) => Promise<Value>,
): Reading<Value, Books> {
  const place = createMemo(
    () => {
      const [from, what] = [books(), name()];
      return from && what !== undefined ? { from, what } : undefined;
    },
    undefined,
    {
      equals: (one, other) =>
        one?.what === other?.what && one?.from.directory === other?.from.directory,
    },
  );
  const known = createMemo(() => {
    const at = place();
    if (!at) return undefined;
    const ask = () => load(untrack(books) ?? at.from, at.what);
    return createKnown(() => readOnce(at.from.directory, at.what, ask));
  });
  const [attempts, setAttempts] = createSignal(0);
  let arrival = Promise.resolve();

  const read = async () => untrack(known)?.read();
  const pace = createPace(read);
  onCleanup(pace.stop);
  createEffect(
    on([known, attempts], () => {
      arrival = read();
    }),
  );
  createEffect(
    on(
      booksVersion,
      () => {
        arrival = pace.ask();
      },
      { defer: true },
    ),
  );

  return {
    books,
    name,
    value: () => known()?.value(),
    failure() {
      const { failure } = known()?.status() ?? {};
      return failure && plainReason(failure.reason);
    },
    isWaiting() {
      const { readAt, failure } = known()?.status() ?? {};
      return known() !== undefined && readAt === undefined && failure === undefined;
    },
    asked: () => known()?.asked() ?? NEVER,
    retry: () => setAttempts((count) => count + 1),
    arrived: () => arrival,
  };
}

import { replaceEqualDeep } from "@tanstack/solid-query";
import {
  type Accessor,
  createEffect,
  createMemo,
  createSignal,
  on,
  onCleanup,
  untrack,
} from "solid-js";
import { todayIso } from "../../platform/accounting/records/days";
import { createPace } from "../foundation/pace";
import { announce, listen } from "../foundation/window-events";
import { plainReason } from "./plain-reason";

/** Some answers are whole tables: the oldest go. */
const MOST_ANSWERS = 100;

/** What screens have asked since the books changed last. */
const answers = new Map<string, Promise<unknown>>();
const [version, setVersion] = createSignal(0);

/** Grows with each change of the books. */
export const booksVersion = version;

const LOOK_MS = 60_000;

function forgetAnswers() {
  answers.clear();
  setVersion((count) => count + 1);
}
listen("tolvo-db-changed", forgetAnswers);
/** The books begin a new day by themselves, and a new year with its exercise: they tell nobody. */
let lastDay = todayIso();
function lookAtDay() {
  if (lastDay === todayIso()) return;
  lastDay = todayIso();
  announce("tolvo-db-changed", {});
  // They may need a minute for it.
  setTimeout(() => announce("tolvo-db-changed", {}), 1.5 * LOOK_MS);
}
window.addEventListener("focus", lookAtDay);
setInterval(lookAtDay, LOOK_MS);
// Its server stops meanwhile: whoever comes back to a company asks anew.
listen("tolvo-company-scope-changed", forgetAnswers);

/** Asks once for all screens, and again after a failure. */
export function readOnce<Value>(
  directory: string,
  name: string,
  load: () => Promise<Value>,
): Promise<Value> {
  // Some answers tell of today.
  const id = JSON.stringify([directory, name, todayIso()]);
  const known = answers.get(id) as Promise<Value> | undefined;
  const answer = known ?? load();
  answers.set(id, answer);
  const [oldest] = answers.keys();
  if (answers.size > MOST_ANSWERS && oldest) answers.delete(oldest);
  if (!known) answer.catch(() => answers.get(id) === answer && answers.delete(id));
  return answer;
}

interface Place {
  readonly directory: string;
}

export interface Reading<Value = unknown, Books extends Place = Place> {
  readonly books: Accessor<Books | undefined>;
  readonly name: Accessor<string | undefined>;
  /** Unset until a read has succeeded; then it stays while it is read again, or can't be. */
  value(): Value | undefined;
  /** Why the last read failed. */
  failure(): string | undefined;
  /** Whether the first answer is still to come. */
  isWaiting(): boolean;
  /** `booksVersion` when the value was asked for. */
  asked(): number;
  retry(): void;
  /** Resolves when what was asked for last has come or failed. */
  arrived(): Promise<void>;
}

interface Answer<Value> {
  readonly of: string;
  readonly asked: number;
  readonly value?: Value;
  readonly failure?: string | undefined;
}

/**
 * What a screen shows of a company's books, read again whenever they change. Another company, or another
 * name, begins with nothing, and no answer takes the place of a later one.
 */
export function createReading<Value, Books extends Place>(
  books: Accessor<Books | undefined>,
  /** Nothing is asked while there is none. */
  name: Accessor<string | undefined>,
  load: (books: Books, name: string) => Promise<Value>,
): Reading<Value, Books> {
  const [answer, setAnswer] = createSignal<Answer<Value>>();
  const [attempts, setAttempts] = createSignal(0);
  const place = createMemo(() => JSON.stringify([books()?.directory, name()]));
  const own = () => (answer()?.of === place() ? answer() : undefined);
  // Most changes leave most screens as they are: these needn't be drawn anew.
  const value = createMemo(() => own()?.value);
  let arrival = Promise.resolve();
  let isGone = false;
  onCleanup(() => {
    isGone = true;
  });

  function read(): Promise<void> {
    const of = place();
    const asked = version();
    const [from, what] = [books(), name()];
    if (!from || what === undefined) return Promise.resolve();
    const take = (next: Partial<Answer<Value>>) => {
      const before = untrack(own);
      if (isGone || of !== untrack(place) || (before?.asked ?? -1) > asked) return;
      setAnswer({ asked: -1, ...before, failure: undefined, ...next, of });
    };
    return readOnce(from.directory, what, () => load(from, what)).then(
      (value) => take({ value: replaceEqualDeep(untrack(own)?.value, value), asked }),
      (error: unknown) => take({ failure: plainReason(error) }),
    );
  }
  const pace = createPace(() => untrack(read));
  onCleanup(pace.stop);
  createEffect(
    on([place, attempts], () => {
      arrival = read();
    }),
  );
  createEffect(
    on(
      version,
      () => {
        arrival = pace.ask();
      },
      { defer: true },
    ),
  );

  return {
    books,
    name,
    value,
    failure: () => own()?.failure,
    isWaiting: () => books() !== undefined && name() !== undefined && !own(),
    asked: () => own()?.asked ?? -1,
    retry: () => setAttempts((count) => count + 1),
    arrived: () => arrival,
  };
}

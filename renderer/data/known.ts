import { replaceEqualDeep } from "@tanstack/solid-query";
import { batch, createSignal } from "solid-js";
import { todayIso } from "../../platform/accounting/records/days";
import { announce, listen } from "../foundation/window-events";

/** Some answers are whole tables: the oldest go. */
const MOST_ANSWERS = 100;

/** What pages have asked since the books changed last. */
const answers = new Map<string, Promise<unknown>>();
let changes = 0;
const [version, setVersion] = createSignal(changes);

/** Grows with each change of the books that screens hear of. */
export const booksVersion = version;

const LOOK_MS = 60_000;

/** After a change of the books. Screens read again with its news, unless they can't wait for it. */
export function forgetAnswers() {
  answers.clear();
  changes++;
}
function tellScreens() {
  forgetAnswers();
  setVersion(changes);
}
listen("tolvo-db-changed", (news) => {
  // The answers to what was asked since a change of its own count.
  if (news?.source === "mutation") setVersion(changes);
  else tellScreens();
});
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
// The tool server of a company that is left stops: its answers may be old when one comes back.
listen("tolvo-company-scope-changed", tellScreens);

/** Asks once for all screens, and again after a failure. */
export function readOnce<Value>(
  directory: string,
  name: string,
  load: () => Promise<Value>,
): Promise<Value> {
  // Some answers tell of today.
  const id = JSON.stringify([directory, name, todayIso()]);
  const known = answers.get(id) as Promise<Value> | undefined;
  if (known) return known;
  const answer = load();
  answers.set(id, answer);
  const [oldest] = answers.keys();
  if (answers.size > MOST_ANSWERS && oldest) answers.delete(oldest);
  answer.catch(() => answers.get(id) === answer && answers.delete(id));
  return answer;
}

export const NEVER = -1;

interface ReadStatus {
  readonly isReading: boolean;
  /** Time of the last answer. */
  readonly readAt?: number | undefined;
  /** Why there was none since. */
  readonly failure?: { readonly reason: unknown; readonly at: number };
}

/** One thing in a company's books, as far as a page knows it. */
export interface Known<Value = unknown> {
  /** Unset until a read has succeeded; then it stays while it is read again, or can't be. */
  value(): Value | undefined;
  /** `booksVersion` when the value was asked for. */
  asked(): number;
  status(): ReadStatus;
  /** Whether it was asked for since the books changed last. */
  isCurrent(): boolean;
  wasAsked(): boolean;
  /** Resolves when the newest answer has come or failed. */
  read(): Promise<void>;
  /** For a value that came another way. */
  show(value: Value): void;
  /** Answers that are still to come are dropped. */
  forget(): void;
}

/** No answer takes the place of a later one. */
export function createKnown<Value>(
  load: () => Promise<Value>,
  onAnswer?: (value: Value) => void,
): Known<Value> {
  const [value, setValue] = createSignal<Value>();
  const [asked, setAsked] = createSignal(NEVER);
  const [status, setStatus] = createSignal<ReadStatus>({ isReading: false });
  let lastAsked = NEVER;
  let newest: Promise<void> | undefined;
  let turns = 0;
  let lastTurn = 0;

  function read(): Promise<void> {
    const turn = ++turns;
    const at = changes;
    lastAsked = at;
    setStatus((now) => ({ ...now, isReading: true }));
    const end = (take: (now: ReadStatus) => Omit<ReadStatus, "isReading">) => {
      if (turn < lastTurn) return;
      lastTurn = turn;
      batch(() => setStatus((now) => ({ ...take(now), isReading: turn < turns })));
    };
    const arrival: Promise<void> = load()
      .then(
        (told) =>
          end(() => {
            setValue((before) => replaceEqualDeep(before, told));
            setAsked(at);
            onAnswer?.(told);
            return { readAt: Date.now() };
          }),
        (reason: unknown) => end(({ readAt }) => ({ readAt, failure: { reason, at: Date.now() } })),
      )
      .then(() => (newest === arrival ? undefined : newest));
    newest = arrival;
    return arrival;
  }

  return {
    value,
    asked,
    status,
    isCurrent: () => lastAsked === changes,
    wasAsked: () => lastAsked !== NEVER,
    read,
    show: (told) => void setValue(() => told),
    forget() {
      lastTurn = ++turns;
      lastAsked = NEVER;
      batch(() => {
        setValue(undefined);
        setAsked(NEVER);
        setStatus({ isReading: false });
      });
    },
  };
}

import { changesBetween, type StoredChange } from "../../../bridge/stored-changes";
import { isRecord } from "../values";
import type { StorageAdapter } from "./local-storage";
import type { PersistTarget } from "./targets";

/** Lays a stored value over the defaults, so that fields of later releases get theirs. */
export function mergeDefaults(value: unknown, defaults: unknown): unknown {
  if (value === undefined) return defaults;
  if (value === null) return null;
  if (Array.isArray(defaults)) return Array.isArray(value) ? value : defaults;
  if (!isRecord(defaults)) return value;
  if (!isRecord(value)) return defaults;
  const merged: Record<string, unknown> = { ...defaults };
  for (const [field, stored] of Object.entries(value)) {
    merged[field] = field in defaults ? mergeDefaults(stored, defaults[field]) : stored;
  }
  return merged;
}

/** What was stored as null gets its default, a whole group included. */
export function withoutNulls(stored: unknown): unknown {
  if (!isRecord(stored)) return stored;
  const entries = Object.entries(stored).filter(([, value]) => value !== null);
  return Object.fromEntries(entries.map(([name, value]) => [name, withoutNulls(value)]));
}

function normalise(text: string, target: PersistTarget, defaults: unknown): string | undefined {
  try {
    const parsed: unknown = JSON.parse(text);
    return JSON.stringify(
      mergeDefaults(target.migrate ? target.migrate(parsed) : parsed, defaults),
    );
  } catch {
    return undefined;
  }
}

interface Sources {
  readonly current: StorageAdapter;
  readonly legacy: StorageAdapter;
  readonly legacyStores: readonly StorageAdapter[];
}

/** Yields what a store answers, now or later, and is given back the answer itself. */
type Reading<Result> = Generator<unknown, Result, unknown>;

/** Whether a store took a change: one that can't be written must still give what it holds. */
const taken = (change: unknown): unknown =>
  change instanceof Promise
    ? change.then(
        () => true,
        () => false,
      )
    : true;

interface Taken {
  readonly found: boolean;
  readonly text: string | null;
  /** What today's form made of the stored one. */
  readonly changes?: readonly StoredChange[];
}

/** One place to look: gives the text in today's form, or sets aside what can't be read. */
function* take(
  from: StorageAdapter,
  key: string,
  target: PersistTarget,
  defaults: unknown,
): Reading<Taken> {
  const text = yield from.getItem(key);
  if (typeof text !== "string") return { found: false, text: null };
  const normalised = normalise(text, target, defaults);
  if (normalised !== undefined) {
    const changes = changesBetween(JSON.parse(text), JSON.parse(normalised));
    return { found: true, text: normalised, changes };
  }
  // What can't be read may still be worth something to its user.
  if (yield taken(from.setItem(`${key}.unreadable`, text))) yield taken(from.removeItem(key));
  return { found: true, text: null };
}

/** Reads a value from where it lives, or moves it there from where an older release kept it. */
function* read(target: PersistTarget, defaults: unknown, sources: Sources): Reading<string | null> {
  const { current, legacy, legacyStores } = sources;
  const own = yield* take(current, target.key, target, defaults);
  if (own.found) {
    const { text, changes = [] } = own;
    if (text !== null && changes.length > 0) {
      yield taken(current.changeItem(target.key, changes, () => text));
    }
    return text;
  }
  const older = [
    ...legacyStores.map((store) => ({ store, key: target.key })),
    ...(target.legacy ?? []).map((key) => ({ store: legacy, key })),
  ];
  for (const { store, key } of older) {
    const { text } = yield* take(store, key, target, defaults);
    if (text === null) continue;
    if (yield taken(current.setItem(target.key, text))) yield taken(store.removeItem(key));
    return text;
  }
  return null;
}

type Answer = string | null | Promise<string | null>;

/** Answers at once as long as the stores do, and later when one of them needs time. */
export function readStored(target: PersistTarget, defaults: unknown, sources: Sources): Answer {
  const reading = read(target, defaults, sources);
  const advance = (answer?: unknown): Answer => {
    let step = reading.next(answer);
    while (!step.done) {
      if (step.value instanceof Promise) return step.value.then(advance);
      step = reading.next(step.value);
    }
    return step.value;
  };
  return advance();
}

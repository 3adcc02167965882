import type { StorageAdapter } from "./local-storage";
import type { PersistTarget } from "./targets";

type JsonRecord = Record<string, unknown>;

const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** Lays a stored value over the defaults, so that fields of later releases get theirs. */
export function mergeDefaults(value: unknown, defaults: unknown): unknown {
  if (value === undefined) return defaults;
  if (value === null) return null;
  if (Array.isArray(defaults)) return Array.isArray(value) ? value : defaults;
  if (!isRecord(defaults)) return value;
  if (!isRecord(value)) return defaults;
  const merged: JsonRecord = { ...defaults };
  for (const [field, stored] of Object.entries(value)) {
    merged[field] = field in defaults ? mergeDefaults(stored, defaults[field]) : stored;
  }
  return merged;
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

export interface Sources {
  readonly current: StorageAdapter;
  readonly legacy: StorageAdapter;
  readonly legacyStores: readonly StorageAdapter[];
}

type Step = Generator<string | null | void | Promise<string | null | void>, string | null, never>;

/** One place to look: gives the text in today's form, or sets aside what can't be read. */
function* take(from: StorageAdapter, key: string, target: PersistTarget, defaults: unknown) {
  const text: string | null = yield from.getItem(key);
  if (text === null) return { found: false, text };
  const normalised = normalise(text, target, defaults);
  if (normalised !== undefined)
    return { found: true, text: normalised, changed: normalised !== text };
  // What can't be read may still be worth something to its user.
  yield from.setItem(`${key}.unreadable`, text);
  yield from.removeItem(key);
  return { found: true, text: null };
}

/** Reads a value from where it lives, or moves it there from where an older release kept it. */
function* steps(target: PersistTarget, defaults: unknown, sources: Sources): Step {
  const { current, legacy, legacyStores } = sources;
  const own = yield* take(current, target.key, target, defaults);
  if (own.found) {
    if (own.text !== null && own.changed) yield current.setItem(target.key, own.text);
    return own.text;
  }
  const older = [
    ...legacyStores.map((store) => ({ store, key: target.key })),
    ...(target.legacy ?? []).map((key) => ({ store: legacy, key })),
  ];
  for (const { store, key } of older) {
    const { text } = yield* take(store, key, target, defaults);
    if (text === null) continue;
    yield current.setItem(target.key, text);
    yield store.removeItem(key);
    return text;
  }
  return null;
}

/** Answers at once as long as the stores do, and later when one of them needs time. */
export function readStored(
  target: PersistTarget,
  defaults: unknown,
  sources: Sources,
): string | null | Promise<string | null> {
  const reading = steps(target, defaults, sources);
  const advance = (answer?: string | null | void): string | null | Promise<string | null> => {
    let step = reading.next(answer as never);
    while (!step.done) {
      if (step.value instanceof Promise) return step.value.then(advance);
      step = reading.next(step.value as never);
    }
    return step.value;
  };
  return advance();
}

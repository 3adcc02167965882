import { createSignal } from "solid-js";
import { booksVersion } from "../data/known";
import { noteTextSaved } from "../kit/text-field/unsaved-text";

/** "12" on its way to "1250" is no value of its own. */
const TYPING_PAUSE = 500;
const SAVED_SHOWN = 2_500;

export type SaveState = "saving" | "saved" | "failed";

/** Brings a record to the books; false when they didn't take it. */
export type Send<Value> = (value: Value, changed: Partial<Value>) => Promise<boolean>;

/** The fields of `values` that `base` has otherwise. */
function differences<Value extends object>(values: Partial<Value>, base: Partial<Value>) {
  const fields = Object.keys(values) as (keyof Value)[];
  const changed = fields.filter(
    (field) => JSON.stringify(values[field]) !== JSON.stringify(base[field]),
  );
  return Object.fromEntries(changed.map((field) => [field, values[field]])) as Partial<Value>;
}

export interface DraftRules<Value> {
  /** Choices that go back when they are refused. Everything else stays as entered. */
  readonly undoes?: readonly (keyof Value)[] | undefined;
  /** Makes what was entered fit to be saved; `stored` is the record before it. */
  readonly tidy?: ((entered: Value, stored: Value) => Value) | undefined;
}

/**
 * What the user entered in one record, and its way to the books: one save after the other, each with
 * all that was entered until then.
 */
export function createDraft<Value extends object>({ undoes = [], tidy }: DraftRules<Value>) {
  const [entered, setEntered] = createSignal<Partial<Value>>({});
  /** The record as the books took it last; reads that began before don't know it. */
  const [taken, setTaken] = createSignal<{ readonly value: Value; readonly at: number }>();
  const [state, setState] = createSignal<SaveState>();
  let target: { readonly base: Value; readonly send: Send<Value> } | undefined;
  /** Fields that are being typed in: half a word is no value. */
  const typing = new Set<string>();
  let hasNews = false;
  let isSending = false;
  let sending = Promise.resolve();
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function save({ base, send }: NonNullable<typeof target>) {
    const complete = Object.entries(entered()).filter(([field]) => !typing.has(field));
    const tried = Object.fromEntries(complete) as Partial<Value>;
    const value = { ...base, ...tried };
    const changed = differences<Value>(tidy?.(value, base) ?? value, base);
    const isNews = Object.keys(changed).length > 0;
    if (isNews) setState("saving");
    if (!isNews || (await send({ ...base, ...changed }, changed))) {
      const saved = { ...(target?.base ?? base), ...changed };
      if (target) target = { ...target, base: saved };
      if (isNews) setTaken({ value: saved, at: booksVersion() });
      setEntered((now) => differences<Value>(now, tried));
      setState(isNews ? "saved" : undefined);
    } else {
      const later = differences<Value>(entered(), tried);
      const kept = Object.entries(entered()).filter(
        ([field]) => field in later || !undoes.includes(field as keyof Value),
      );
      setEntered(() => Object.fromEntries(kept) as Partial<Value>);
      setState(kept.length > 0 ? "failed" : undefined);
    }
  }

  async function saveAll() {
    while (hasNews && target) {
      hasNews = false;
      await save(target);
    }
    isSending = false;
    timer = setTimeout(() => setState((now) => (now === "saved" ? undefined : now)), SAVED_SHOWN);
  }

  function saveNews(): Promise<void> {
    noteTextSaved();
    if (!hasNews || isSending) return sending;
    clearTimeout(timer);
    isSending = true;
    sending = saveAll();
    return sending;
  }

  return {
    entered,
    taken,
    state,
    /** Saves what was entered since, and resolves when it arrived or failed. */
    settle() {
      hasNews ||= typing.size > 0;
      typing.clear();
      return saveNews();
    },
    /** `base` is the record as the books have it, for all that is known. */
    enter(change: Partial<Value>, base: Value, send: Send<Value>) {
      setEntered((now) => ({ ...now, ...change }));
      target = { base, send };
      hasNews = true;
    },
    type(change: Partial<Value>, base: Value, send: Send<Value>) {
      for (const field of Object.keys(change)) typing.add(field);
      setEntered((now) => ({ ...now, ...change }));
      target = { base, send };
    },
    /** The record was read anew: what is saved goes on top of that. */
    rebase(base: Value) {
      if (target) target = { ...target, base };
    },
    /** Gives up what was entered, in all fields or in one: there is nothing left to save it to. */
    forget(field?: keyof Value) {
      const kept = Object.entries(entered()).filter(
        ([name]) => field !== undefined && name !== field,
      );
      setEntered(() => Object.fromEntries(kept) as Partial<Value>);
      for (const name of typing) if (!kept.some(([other]) => other === name)) typing.delete(name);
      if (kept.length === 0) setState(undefined);
    },
    settleSoon() {
      clearTimeout(timer);
      timer = setTimeout(() => void saveNews(), TYPING_PAUSE);
    },
  };
}

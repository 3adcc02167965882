import { createEffect, createMemo, onCleanup, untrack } from "solid-js";
import type { McpToolResult } from "../data/calls/answers";
import type { OpenBooks } from "../data/open-books";
import type { Reading } from "../data/reading";
import { atPageEnd } from "../foundation/page-end";
import { createDraft, type DraftRules } from "./draft";
import { tellChange } from "./tell-change";

type Draft<Value extends object> = ReturnType<typeof createDraft<Value>>;

/** By company and record: they outlive their screen, until the books have all that was entered. */
const drafts = new Map<string, Pick<Draft<object>, "settle">>();

/** Nobody leaves the field that he types in as the window closes. */
function settleAll() {
  for (const draft of drafts.values()) void draft.settle();
}
atPageEnd(settleAll);

function draftOf<Value extends object>(id: string, rules: DraftRules<Value>) {
  const draft = (drafts.get(id) as Draft<Value> | undefined) ?? createDraft<Value>(rules);
  drafts.set(id, draft);
  return draft;
}

interface RecordOptions<Value extends object> extends DraftRules<Value> {
  readonly reading: Reading<unknown, OpenBooks>;
  /** Tells the records of one reading apart. */
  readonly id?: () => string;
  /** As it was read; unset while there is none. */
  readonly stored: () => Value | undefined;
  readonly save: (
    value: Value,
    changed: Partial<Value>,
    books: OpenBooks,
  ) => Promise<McpToolResult>;
}

/**
 * A record that saves itself. It shows what the user entered on top of what was read, whatever answers
 * come; entering does nothing before there is something to change.
 */
export function createKeptRecord<Value extends object>(options: RecordOptions<Value>) {
  const { reading, stored, save } = options;
  const { books, name } = reading;

  const draft = createMemo(() =>
    draftOf<Value>(JSON.stringify([books()?.directory, name(), options.id?.()]), options),
  );
  createEffect(() => {
    const left = draft();
    onCleanup(() => void left.settle());
  });

  const known = () => {
    const taken = draft().taken();
    return stored() && taken && reading.asked() < taken.at ? taken.value : stored();
  };
  createEffect(() => {
    const base = known();
    if (base) draft().rebase(base);
  });
  const value = createMemo(() => {
    const base = known();
    return base && { ...base, ...draft().entered() };
  });

  function enter(change: Partial<Value>, way: "enter" | "type" = "enter"): boolean {
    const base = untrack(known);
    // The window may show another company before it is saved.
    const own = untrack(books);
    if (!base || !own) return false;
    untrack(draft)[way](change, base, async (next, changed) => {
      const answer = await tellChange(own, (company) => save(next, changed, company));
      return answer !== undefined;
    });
    return true;
  }

  return {
    value,
    state: () => draft().state(),
    /** Typed text, saved when its field is left: `settle`. */
    type: (change: Partial<Value>) => void enter(change, "type"),
    /** A figure, saved after a short pause. */
    adjust(change: Partial<Value>) {
      if (enter(change)) untrack(draft).settleSoon();
    },
    choose(change: Partial<Value>) {
      if (enter(change)) void untrack(draft).settle();
    },
    settle: () => untrack(draft).settle(),
    /** The record was deleted, or one of its fields. */
    forget: (field?: keyof Value) => untrack(draft).forget(field),
    retry() {
      if (enter({})) void untrack(draft).settle();
    },
  };
}

export type KeptRecord<Value extends object> = ReturnType<typeof createKeptRecord<Value>>;

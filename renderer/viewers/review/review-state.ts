import { createSignal } from "solid-js";
import type { LineCommentView } from "../comments/comment-state";
import type { SelectedLineRange } from "../lines/selected-lines";

interface InFile<Value> {
  readonly file: string;
  readonly value: Value;
}

/** One value of the whole review: every file sees it only while it is its own. */
function createOneOfAll<Value>() {
  const [held, setHeld] = createSignal<InFile<Value> | null>(null);
  return {
    file: () => held()?.file,
    of: (file: string) => {
      const current = held();
      return current?.file === file ? current.value : null;
    },
    set: (file: string, value: Value | null) => setHeld(value === null ? null : { file, value }),
  };
}

/** At most one selection, one opened comment and one that is being written, in all files together. */
export function createReviewState() {
  const selection = createOneOfAll<SelectedLineRange>();
  const commenting = createOneOfAll<SelectedLineRange>();
  const opened = createOneOfAll<string>();
  const [forced, setForced] = createSignal<ReadonlySet<string>>(new Set());
  return {
    /** Large diffs that the user asked for. */
    isForced: (file: string) => forced().has(file),
    force: (file: string) => setForced(new Set(forced()).add(file)),
    selection,
    opened,
    /** Files in which the user is at work; they stay drawn when they scroll away. */
    isInUse: (file: string) =>
      [selection, commenting, opened].some((value) => value.file() === file),
    viewOf: (file: string): LineCommentView => ({
      opened: () => opened.of(file),
      setOpened: (id) => opened.set(file, id),
      selected: () => selection.of(file),
      setSelected: (range) => selection.set(file, range),
      commenting: () => commenting.of(file),
      setCommenting: (range) => commenting.set(file, range),
    }),
  };
}

export type ReviewState = ReturnType<typeof createReviewState>;

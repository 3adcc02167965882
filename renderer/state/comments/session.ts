/*
 * Keeps the line comments of one session, grouped by file, in a persisted store. Changes go
 * through `add`, `remove`, `update` and `replace`, which put new lists in place of the old ones.
 * Beside the store, two signals point to the focused and the active comment; they are not
 * persisted. Changes that touch both the store and a signal are batched, so readers see them as
 * one.
 */
import type { SelectedLineRange } from "@pierre/diffs";
import { batch, createSignal } from "solid-js";
import { createStore, produce, reconcile } from "solid-js/store";
import { persisted } from "../../foundation/storage/persisted";
import { groupBy } from "../../foundation/values";
import { uuid } from "../../sync/records/identifier";
import { sessionTextTarget } from "../company-storage";

/** What the user says about some lines, before it goes to the agent with the next prompt. */
export interface LineCommentRecord {
  readonly id: string;
  readonly time: number;
  readonly file: string;
  readonly selection: SelectedLineRange;
  readonly comment: string;
}

/**
 * A caller may bring an id and a time of its own; otherwise `add` supplies them.
 */
type LineCommentInput = Omit<LineCommentRecord, "id" | "time"> &
  Partial<Pick<LineCommentRecord, "id" | "time">>;

/**
 * Only points to a comment, which may have been removed since.
 */
export interface CommentReference {
  readonly file: string;
  readonly id: string;
}

/**
 * Copied so that the stored range isn't the caller's object. A side that isn't set is left out
 * instead of being kept as undefined.
 */
const copySelection = ({ start, end, side, endSide }: SelectedLineRange): SelectedLineRange => ({
  start,
  end,
  ...(side && { side }),
  ...(endSide && { endSide }),
});

export interface CommentPlace {
  /** As the route has it. */
  readonly dir: string;
  readonly id?: string | undefined;
}

export const commentsTarget = (scope: string, place: CommentPlace) =>
  sessionTextTarget(scope, place, "comments", "v1");

/** The line comments of one session. */
export function createCommentSession(scope: string, place: CommentPlace) {
  const [store, setStore, , ready] = persisted(
    commentsTarget(scope, place),
    createStore<{ comments: Record<string, readonly LineCommentRecord[]> }>({ comments: {} }),
  );
  const [focus, setFocus] = createSignal<CommentReference | null>(null);
  const [active, setActive] = createSignal<CommentReference | null>(null);

  const list = (file: string) => store.comments[file] ?? [];

  function replace(comments: readonly LineCommentRecord[]) {
    const copies = comments.map((comment) => ({
      ...comment,
      selection: copySelection(comment.selection),
    }));
    batch(() => {
      // Setting a plain object would merge it, and files missing from the new comments would keep
      // their old ones. `reconcile` removes them.
      setStore("comments", reconcile(Object.fromEntries(groupBy(copies, ({ file }) => file))));
      setFocus(null);
      setActive(null);
    });
  }

  return {
    ready,
    list,
    // `flat` makes a new array, so sorting it leaves the stored lists as they are.
    all: () =>
      Object.values(store.comments)
        .flat()
        .sort((a, b) => a.time - b.time),
    add(input: LineCommentInput): LineCommentRecord {
      const comment: LineCommentRecord = {
        id: uuid(),
        time: Date.now(),
        ...input,
        selection: copySelection(input.selection),
      };
      const { file, id } = comment;
      batch(() => {
        setStore(
          "comments",
          produce((comments) => {
            comments[file] = [...(comments[file] ?? []), comment];
          }),
        );
        // A new comment takes the focus at once.
        setFocus({ file, id });
      });
      return comment;
    },
    remove(file: string, id: string) {
      batch(() => {
        // A file without comments counts as an empty list, so removing there does no harm.
        setStore("comments", file, (comments = []) => comments.filter((each) => each.id !== id));
        const focused = focus();
        // Only a focus on this very comment is cleared. The active reference is left to its own
        // setters.
        if (focused?.file === file && focused.id === id) setFocus(null);
      });
    },
    // The changed comment becomes a new object with the same id, time and lines; an unknown id
    // changes nothing.
    update: (file: string, id: string, comment: string) =>
      setStore("comments", file, (comments = []) =>
        comments.map((each) => (each.id === id ? { ...each, comment } : each)),
      ),
    replace,
    clear: () => replace([]),
    focus,
    setFocus: (reference: CommentReference | null) => void setFocus(reference),
    clearFocus: () => void setFocus(null),
    active,
    setActive: (reference: CommentReference | null) => void setActive(reference),
    clearActive: () => void setActive(null),
  };
}

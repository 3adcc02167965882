import { createStore } from "solid-js/store";
import { persisted } from "../../foundation/storage/persisted";
import { GLOBAL_STORAGE } from "../../foundation/storage/targets";
import { useComments } from "../../state/comments/context";
import { usePrompt } from "../../state/prompt/context";
import { isCommentItem } from "../../state/prompt/context-items";
import { type Prompt, promptText } from "../../state/prompt/parts";
import type { ComposerMode } from "../mode";
import { selectionFromLines } from "../request/file-address";
import {
  type Browsing,
  canNavigateHistoryAtCursor,
  type Direction,
  navigatePromptHistory,
  type PromptHistoryComment,
  type PromptHistoryEntry,
  prependHistoryEntry,
  type StoredEntry,
} from "./entries";

/** A file of its own: long prompts and their pictures would weigh on each change of a setting. */
const HISTORY_STORAGE = "ferrolin.history.dat";

function createList(key: string) {
  const [store, setStore] = persisted(
    {
      storage: HISTORY_STORAGE,
      key,
      legacy: [`${key}.v1`],
      legacyStorageNames: [GLOBAL_STORAGE],
    },
    createStore<{ entries: readonly StoredEntry[] }>({ entries: [] }),
  );
  return {
    entries: () => store.entries,
    add(entry: PromptHistoryEntry) {
      const entries = prependHistoryEntry(store.entries, entry);
      if (entries !== store.entries) setStore("entries", entries);
    },
  };
}

/** The prompts that were sent, over all companies; the arrow keys walk through them. */
export function createPromptHistory(mode: () => ComposerMode) {
  const prompt = usePrompt();
  const comments = useComments();
  const lists = {
    normal: createList("prompt-history"),
    shell: createList("prompt-history-shell"),
  };
  let browsing: Browsing | undefined;

  function currentComments(): PromptHistoryComment[] {
    if (mode() === "shell") return [];
    const written = comments.all();
    return prompt.context.items().flatMap((item) => {
      if (!isCommentItem(item)) return [];
      const { path, commentID, selection: lines, commentOrigin: origin, preview } = item;
      const comment = written.find(({ file, id }) => file === path && id === commentID);
      const selection =
        comment?.selection ?? (lines && { start: lines.startLine, end: lines.endLine });
      if (!selection) return [];
      return {
        id: commentID ?? item.key,
        path,
        selection: { ...selection },
        comment: item.comment?.trim() ?? "",
        time: comment?.time ?? Date.now(),
        ...(origin && { origin }),
        ...(preview !== undefined && { preview }),
      };
    });
  }

  /** Commands have no comments: those of the next prompt stay where they are. */
  function showComments(entry: PromptHistoryEntry) {
    if (mode() === "shell") return;
    comments.replace(entry.comments.map(({ path, ...comment }) => ({ ...comment, file: path })));
    prompt.context.replaceComments(
      entry.comments.map(({ id, path, selection, comment, origin, preview }) => ({
        type: "file",
        path,
        selection: selectionFromLines(selection),
        comment,
        commentID: id,
        ...(origin && { commentOrigin: origin }),
        ...(preview !== undefined && { preview }),
      })),
    );
  }

  return {
    /** What is said about files, to be read before it leaves the prompt's context. */
    comments: currentComments,
    add: (sent: Prompt, comments: PromptHistoryEntry["comments"]) =>
      lists[mode()].add({ prompt: sent, comments }),
    /** What is edited or sent is no entry any more. */
    leave() {
      browsing = undefined;
    },
    /** Shows the next entry if the arrow key means that, with the caret at `cursor`. */
    walk(direction: Direction, cursor: number): boolean {
      const { length } = promptText(prompt.current());
      if (!canNavigateHistoryAtCursor(direction, { length, cursor, browsing: Boolean(browsing) })) {
        return false;
      }
      const step = navigatePromptHistory({
        direction,
        entries: lists[mode()].entries(),
        browsing,
        current: { prompt: prompt.current(), comments: currentComments() },
      });
      if (!step) return false;
      showComments(step.entry);
      prompt.set(step.entry.prompt, direction === "up" ? 0 : promptText(step.entry.prompt).length);
      browsing = step.browsing;
      return true;
    },
  };
}

export type PromptHistory = ReturnType<typeof createPromptHistory>;

import { batch } from "solid-js";
import { createStore } from "solid-js/store";
import { persisted } from "../../foundation/storage/persisted";
import { Persist, type PersistTarget } from "../../foundation/storage/targets";
import { legacySessionKey, WORKSPACE_KEY } from "../live-state";
import {
  type ContextItemInput,
  isCommentItem,
  type PromptContextItem,
  withKey,
} from "./context-items";
import { clonePrompt, DEFAULT_PROMPT, isPromptEqual, type Prompt } from "./parts";

/** Where a prompt is written: a draft tab, a session, or a folder's new-session view. */
export type PromptScope =
  | { readonly draftID: string }
  | {
      /** As the route has it. */
      readonly dir: string;
      readonly id?: string;
    };

export const scopeKey = (scope: PromptScope): string =>
  "draftID" in scope ? `draft:${scope.draftID}` : `${scope.dir}:${scope.id ?? WORKSPACE_KEY}`;

export function promptTarget(serverScope: string, scope: PromptScope): PersistTarget {
  if ("draftID" in scope) return Persist.draft(scope.draftID, "prompt");
  const { dir, id } = scope;
  const legacy = legacySessionKey(dir, "prompt", id, "v2");
  return Persist.serverScoped(serverScope, dir, id, "prompt", [legacy]);
}

interface PromptRecord {
  prompt: Prompt;
  cursor?: number;
  context: { items: readonly PromptContextItem[] };
}

/** One prompt that is being written; it survives a restart. */
export function createPromptSession(serverScope: string, scope: PromptScope) {
  const [draft, setDraft, , ready] = persisted(
    promptTarget(serverScope, scope),
    createStore<PromptRecord>({ prompt: clonePrompt(DEFAULT_PROMPT), context: { items: [] } }),
  );

  const setItems = (
    change: (items: readonly PromptContextItem[]) => readonly PromptContextItem[],
  ) => setDraft("context", "items", change);
  const hasComment = (item: PromptContextItem, path: string, commentID: string) =>
    item.type === "file" && item.path === path && item.commentID === commentID;

  function set(prompt: Prompt, cursor?: number) {
    batch(() => {
      setDraft("prompt", clonePrompt(prompt));
      if (cursor !== undefined) setDraft("cursor", cursor);
    });
  }

  return {
    ready,
    current: () => draft.prompt,
    cursor: () => draft.cursor,
    dirty: () => !isPromptEqual(draft.prompt, DEFAULT_PROMPT),
    context: {
      items: () => draft.context.items,
      add: (input: ContextItemInput) =>
        setItems((items) => {
          const item = withKey(input);
          return items.some(({ key }) => key === item.key) ? items : [...items, item];
        }),
      remove: (key: string) => setItems((items) => items.filter((item) => item.key !== key)),
      removeComment: (path: string, commentID: string) =>
        setItems((items) => items.filter((item) => !hasComment(item, path, commentID))),
      updateComment: (
        path: string,
        commentID: string,
        fields: Pick<ContextItemInput, "comment" | "preview">,
      ) =>
        setItems((items) =>
          items.map((item) =>
            hasComment(item, path, commentID) ? withKey({ ...item, ...fields }) : item,
          ),
        ),
      replaceComments: (comments: readonly ContextItemInput[]) =>
        setItems((items) => [
          ...items.filter((item) => !isCommentItem(item)),
          ...comments.map(withKey),
        ]),
    },
    set,
    reset: () => set(DEFAULT_PROMPT, 0),
  };
}

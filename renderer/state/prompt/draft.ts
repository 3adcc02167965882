import { batch } from "solid-js";
import { createStore } from "solid-js/store";
import { persisted } from "../../foundation/storage/persisted";
import { Persist, type PersistTarget } from "../../foundation/storage/targets";
import { sessionTextTarget } from "../company-storage";
import { createArrivals } from "./arrivals";
import {
  type ContextItemInput,
  contextItemKey,
  isCommentItem,
  type PromptContextItem,
  withKey,
} from "./context-items";
import { clonePrompt, DEFAULT_PROMPT, isPromptEqual, type Prompt, promptText } from "./parts";

/** Where a prompt is written: a draft tab, a session, or a folder's new-session view. */
export type PromptScope =
  | { readonly draftID: string }
  | {
      /** As the route has it. */
      readonly dir: string;
      readonly id?: string;
    };

export function promptTarget(serverScope: string, scope: PromptScope): PersistTarget {
  if ("draftID" in scope) return Persist.draft(scope.draftID, "prompt");
  return sessionTextTarget(serverScope, scope, "prompt", "v2");
}

/** A prompt that has left the field while nobody knows yet whether it arrived. */
export interface SentPrompt {
  readonly prompt: Prompt;
  /** The comments that went with it. */
  readonly comments: readonly ContextItemInput[];
  /** The user was given it back. */
  readonly isBack?: boolean;
}

interface PromptRecord {
  prompt: Prompt;
  cursor?: number;
  context: { items: readonly PromptContextItem[] };
  /** By the ids of their messages. */
  sent: Record<string, SentPrompt | undefined>;
}

/** The field once a prompt has left it; what was written meanwhile stays. */
function without({ prompt, context }: PromptRecord, sent: SentPrompt): Partial<PromptRecord> {
  const gone = new Set(sent.comments.map(contextItemKey));
  return {
    context: { items: context.items.filter(({ key }) => !gone.has(key)) },
    ...(isPromptEqual(prompt, sent.prompt) && { prompt: clonePrompt(DEFAULT_PROMPT), cursor: 0 }),
  };
}

/** One prompt that is being written; it survives a restart. */
export function createPromptSession(serverScope: string, scope: PromptScope) {
  const [draft, setDraft, , ready] = persisted(
    promptTarget(serverScope, scope),
    createStore<PromptRecord>({
      prompt: clonePrompt(DEFAULT_PROMPT),
      context: { items: [] },
      sent: {},
    }),
  );

  const setItems = (
    change: (items: readonly PromptContextItem[]) => readonly PromptContextItem[],
  ) => setDraft("context", "items", change);
  const hasComment = (item: PromptContextItem, path: string, commentID: string) =>
    item.type === "file" && item.path === path && item.commentID === commentID;

  /** Whoever says nothing of the caret wants the text to go on at its end. */
  const set = (prompt: Prompt, cursor = promptText(prompt).length) =>
    setDraft({ prompt: clonePrompt(prompt), cursor });

  const dirty = () => !isPromptEqual(draft.prompt, DEFAULT_PROMPT);
  const addItem = (input: ContextItemInput) =>
    setItems((items) => {
      const item = withKey(input);
      return items.some(({ key }) => key === item.key) ? items : [...items, item];
    });

  return {
    ready,
    current: () => draft.prompt,
    cursor: () => draft.cursor,
    dirty,
    /** Files that are being stored for it. */
    arrivals: createArrivals(),
    /** Takes out of the field what went elsewhere. */
    leave: (sent: SentPrompt) => setDraft((record) => without(record, sent)),
    sent: {
      list: () => draft.sent,
      /**
       * What was written since stays in the field. One change, so that a window that ends now has the
       * prompt either here or there.
       */
      add: (messageID: string, sent: SentPrompt, rest: Prompt) =>
        setDraft((record) => ({
          ...without(record, sent),
          prompt: clonePrompt(rest),
          cursor: promptText(rest).length,
          sent: { ...record.sent, [messageID]: sent },
        })),
      forget: (messageID: string) => setDraft("sent", messageID, undefined),
      /** Gives it back, unless something else stands in the field by now. */
      takeBack(messageID: string) {
        const sent = draft.sent[messageID];
        if (!sent) return;
        batch(() => {
          setDraft("sent", messageID, { ...sent, isBack: true });
          for (const item of sent.comments) addItem(item);
          if (!dirty()) set(sent.prompt);
        });
      },
    },
    context: {
      items: () => draft.context.items,
      add: addItem,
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

export type PromptSession = ReturnType<typeof createPromptSession>;

import { createEffect, createMemo, createSignal, onCleanup } from "solid-js";
import { createStore } from "solid-js/store";
import { type FollowupDraft, sendFollowupDraft } from "../../composer/sending/send-draft";
import { sendUnderway } from "../../composer/sending/underway";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { isRecord, listOf, recordOf } from "../../foundation/values";
import { claim } from "../../foundation/window-claim";
import type { Prompt, PromptPart } from "../../state/prompt/parts";
import { useSDK, useServerSDK, useSync } from "../../sync/bundles/contexts";
import { Identifier } from "../../sync/records/identifier";
import { formatServerError } from "../../sync/requests/server-error";
import type { ShownSession } from "../shown-session";

interface QueuedDraft extends FollowupDraft {
  readonly id: string;
  /** The message as which it last left. */
  readonly messageID?: string;
}
type ItemRef = Pick<QueuedDraft, "sessionID" | "id">;

interface Queues {
  /** By session, oldest first. */
  items: Record<string, readonly QueuedDraft[]>;
  /** The item that could not be sent: the rest waits behind it. */
  failed: Record<string, string | undefined>;
  paused: Record<string, boolean | undefined>;
}

const isQueued = (item: unknown): item is QueuedDraft =>
  isRecord(item) &&
  [item.id, item.sessionID, item.agent].every((name) => typeof name === "string") &&
  isRecord(item.model) &&
  listOf(item.prompt).length > 0 &&
  [...listOf(item.prompt), ...listOf(item.context)].every(isRecord) &&
  Array.isArray(item.context);

/**
 * What an earlier run left waits for the user's word: a prompt of last year would else go to the agent,
 * which writes books, as soon as its conversation is looked at.
 */
export function readQueues(stored: unknown): Queues {
  const items = Object.entries(recordOf(recordOf(stored).items)).flatMap(([sessionID, list]) => {
    const queued = listOf(list).filter(isQueued);
    return queued.length > 0 ? [[sessionID, queued] as const] : [];
  });
  return {
    items: Object.fromEntries(items),
    failed: {},
    paused: Object.fromEntries(items.map(([sessionID]) => [sessionID, true])),
  };
}

const textOf = (part: PromptPart) => {
  switch (part.type) {
    case "image":
      return `[image:${part.filename}]`;
    case "file":
      return `[file:${part.path}]`;
    case "agent":
      return `@${part.name}`;
    case "text":
      return part.content;
  }
};

const firstLine = (prompt: Prompt) =>
  prompt
    .map(textOf)
    .join("")
    .split("\n")
    .map((line) => line.trim())
    .find(Boolean);

const take = (id: string) => claim(`followup:${id}`);

/** Prompts that wait for the agent to finish, and leave one by one. */
export function createFollowups(
  shown: ShownSession,
  isBlocked: () => boolean,
  showEnd: () => void,
) {
  const { client, directory } = useSDK();
  const { scope } = useServerSDK();
  const sync = useSync();
  const { t } = useLanguage();
  const [queues, setQueues, , isRead] = persisted(
    {
      ...Persist.serverWorkspace(scope, directory, "followup", ["followup.v1"]),
      migrate: readQueues,
    },
    createStore<Queues>({ items: {}, failed: {}, paused: {} }),
  );
  const [sending, setSending] = createSignal<Readonly<Record<string, string>>>({});
  const [edited, setEdited] = createSignal<QueuedDraft>();

  const waiting = createMemo(() => queues.items[shown.id() ?? ""] ?? []);
  const drop = ({ sessionID, id }: ItemRef) =>
    setQueues("items", sessionID, (items = []) => items.filter((item) => item.id !== id));
  /** Each window has read the list for itself. */
  const otherWindows = new BroadcastChannel(`followups of ${scope}`);
  otherWindows.onmessage = ({ data }: MessageEvent<ItemRef>) => {
    if (queues.items[data.sessionID]?.some(({ id }) => id === data.id)) drop(data);
  };
  onCleanup(() => otherWindows.close());
  function remove({ sessionID, id }: ItemRef) {
    drop({ sessionID, id });
    otherWindows.postMessage({ sessionID, id });
  }
  const isBusy = () =>
    shown.statusType() !== "idle" ||
    shown.messages().some((message) => message.role === "assistant" && !message.time.completed);

  async function send(draft: QueuedDraft) {
    const { sessionID, id } = draft;
    if (sending()[sessionID]) return;
    setSending((all) => ({ ...all, [sessionID]: id }));
    const putBack = await take(id);
    try {
      if (!putBack) {
        // The window that has it goes on with the rest.
        setQueues("paused", sessionID, true);
        return;
      }
      setQueues("failed", sessionID, undefined);
      // Its own name is as old as the draft, and would put the message before the last answer.
      const messageID = Identifier.after("message", sync.data.message[sessionID]?.at(-1)?.id);
      setQueues("items", sessionID, (items = []) =>
        items.map((item) => (item.id === id ? { ...item, messageID } : item)),
      );
      await sendUnderway({ messageID, sessionID }, (signal) =>
        sendFollowupDraft({ client, sync, draft, messageID, signal }),
      );
      remove(draft);
    } catch (error) {
      putBack?.();
      setQueues("failed", sessionID, id);
      tellFailure(formatServerError(error, t), t("common.requestFailed"));
    } finally {
      setSending(({ [sessionID]: _, ...rest }) => rest);
    }
  }

  // The window that sent it may have ended before it heard that the message arrived.
  createEffect(() => {
    const arrived = new Set(shown.messages().map(({ id }) => id));
    for (const item of waiting()) {
      const isLeaving = sending()[item.sessionID] === item.id;
      if (item.messageID && arrived.has(item.messageID) && !isLeaving) remove(item);
    }
  });
  createEffect(() => {
    const [next] = waiting();
    if (!next || !isRead() || isBlocked() || isBusy()) return;
    const { sessionID, id } = next;
    if (queues.paused[sessionID] || queues.failed[sessionID] === id || sending()[sessionID]) return;
    void send(next);
  });

  const find = (id: string) => waiting().find((item) => item.id === id);

  return {
    waiting: createMemo(() =>
      waiting().map(({ id, prompt }) => ({
        id,
        text: firstLine(prompt) ?? `[${t("common.attachment")}]`,
      })),
    ),
    sending: () => sending()[shown.id() ?? ""],
    /** The user stops the agent: what waits must not set it going again. */
    pause() {
      const sessionID = shown.id();
      if (sessionID && waiting().length > 0) setQueues("paused", sessionID, true);
    },
    async sendNow(id: string) {
      const draft = find(id);
      if (!draft) return;
      const leaving = send(draft);
      setQueues("paused", draft.sessionID, undefined);
      await leaving;
      showEnd();
    },
    /** Taken back into the field, which asks for it. */
    edited,
    async edit(id: string) {
      const draft = find(id);
      if (!draft || sending()[draft.sessionID] || !(await take(id))) return;
      remove(draft);
      setEdited(draft);
    },
    leaveEdited: () => void setEdited(undefined),
  };
}

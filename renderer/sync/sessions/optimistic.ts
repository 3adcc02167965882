import { batch } from "solid-js";
import { produce, unwrap } from "solid-js/store";
import type { Message, Part } from "../../../platform/agent-server/client";
import { mergeById, searchById, sortById, withRecord } from "../records/sorted";
import type { DirectoryHandle } from "../stores/directory-store";
import { dropParts } from "./caches";

/** A message shown before the server has it. */
interface OptimisticItem {
  readonly message: Message;
  readonly parts: readonly Part[];
}

/** One page of a session's messages, as loaded. */
export interface MessagePage {
  readonly messages: readonly Message[];
  readonly parts: ReadonlyMap<string, readonly Part[]>;
  readonly cursor?: string;
  readonly complete: boolean;
}

const hasParts = (held: readonly Part[] = [], wanted: readonly Part[]) =>
  wanted.every((part) => searchById(held, part.id).found);

/** Keeps what the user just sent in sight, until a page holds all of it. */
export function mergeOptimisticPage(
  page: MessagePage,
  items: readonly OptimisticItem[],
): { page: MessagePage; confirmed: string[] } {
  const parts = new Map(page.parts);
  let { messages } = page;
  const confirmed: string[] = [];
  for (const { message, parts: own } of items) {
    const held = parts.get(message.id);
    const { found } = searchById(messages, message.id);
    if (found && hasParts(held, own)) {
      confirmed.push(message.id);
      continue;
    }
    if (!found) messages = withRecord(messages, message);
    // The server's record of a part counts, whatever it was sent as.
    parts.set(message.id, held ? mergeById(own, held) : sortById(own));
  }
  return { page: { ...page, messages, parts }, confirmed };
}

interface Place {
  /** The folder's own when absent. */
  readonly directory?: string;
  readonly sessionID: string;
}

/** Messages of a folder that are shown although the server has not told of them. */
export function createOptimisticMessages(input: {
  readonly isOwn: (directory?: string) => boolean;
  readonly handleOf: (directory?: string) => DirectoryHandle;
}) {
  const { isOwn, handleOf } = input;
  const sessions = new Map<string, Map<string, OptimisticItem>>();

  return {
    add(message: Place & { message: Message; parts: readonly Part[] }) {
      const { sessionID, directory } = message;
      const item = { message: message.message, parts: sortById(message.parts) };
      if (isOwn(directory)) {
        const items = sessions.get(sessionID) ?? new Map<string, OptimisticItem>();
        sessions.set(sessionID, items.set(item.message.id, item));
      }
      const [store, setStore] = handleOf(directory);
      batch(() => {
        const messages = unwrap(store).message[sessionID] ?? [];
        setStore("message", sessionID, withRecord(messages, item.message));
        setStore("part", item.message.id, item.parts);
      });
    },
    remove({ directory, sessionID, messageID }: Place & { messageID: string }) {
      if (isOwn(directory)) sessions.get(sessionID)?.delete(messageID);
      const [, setStore] = handleOf(directory);
      setStore(
        produce((draft) => {
          const messages = draft.message[sessionID] ?? [];
          const { found, index } = searchById(messages, messageID);
          if (found) messages.splice(index, 1);
          dropParts(draft, messageID);
        }),
      );
    },
    /** The server knows the message: whether it stays is no longer ours to say. */
    confirm: (sessionID: string, messageID: string) =>
      void sessions.get(sessionID)?.delete(messageID),
    forget: (sessionID: string) => void sessions.delete(sessionID),
    mergeInto(loaded: MessagePage, sessionID: string): MessagePage {
      const items = sessions.get(sessionID);
      const { page, confirmed } = mergeOptimisticPage(loaded, [...(items?.values() ?? [])]);
      for (const messageID of confirmed) items?.delete(messageID);
      return page;
    },
  };
}

export type OptimisticMessages = ReturnType<typeof createOptimisticMessages>;

import type { Message, Part } from "../../../platform/agent-server/client";
import { mergeById, searchById, sortById, withRecord } from "../records/sorted";

/** A message shown before the server has it. */
export interface OptimisticItem {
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

import type { PromptPart, Session, UserMessage } from "../client/records";
import type { Conversations } from "../host";
import { leftWork } from "./book-changes";

interface Request {
  readonly messageID?: string | undefined;
  readonly agent: string;
  readonly model: UserMessage["model"];
  readonly parts: readonly PromptPart[];
}

/** Adds what the user, or an agent in their place, asks for to a conversation. */
export function saveRequest(
  conversations: Conversations,
  sessionID: string,
  { messageID, agent, model, parts }: Request,
): UserMessage {
  const id = messageID ?? conversations.nextMessageID(sessionID);
  const time = { created: Date.now() };
  const info: UserMessage = { id, sessionID, role: "user", time, agent, model };
  conversations.saveMessage(info);
  for (const part of parts) {
    const partID = part.id ?? conversations.nextPartID(sessionID);
    conversations.savePart({ ...part, id: partID, messageID: id, sessionID });
  }
  conversations.updateSession(sessionID, {});
  return info;
}

/** What the user took back is gone for good once they go on; gives what the next message has to tell of it. */
export function dropReverted(conversations: Conversations, { id, revert }: Session): PromptPart[] {
  if (!revert) return [];
  const entries = conversations.messages(id);
  const first = entries.findIndex(({ info }) => info.id === revert.messageID);
  const dropped = first < 0 ? [] : entries.slice(first);
  const left = leftWork(dropped);
  for (const { info } of dropped) conversations.removeMessage(id, info.id);
  conversations.updateSession(id, { revert: undefined });
  return left;
}

import type { PromptPart, Session, UserMessage } from "../client/records";
import type { Conversations } from "../host";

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

/** What the user took back is gone for good once they go on. */
export function dropReverted(conversations: Conversations, { id, revert }: Session): void {
  if (!revert) return;
  const entries = conversations.messages(id);
  const first = entries.findIndex(({ info }) => info.id === revert.messageID);
  for (const { info } of first < 0 ? [] : entries.slice(first)) {
    conversations.removeMessage(id, info.id);
  }
  conversations.updateSession(id, { revert: undefined });
}

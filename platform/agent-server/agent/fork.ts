/*
 * Copies what a conversation holds before a given message into a new session, message by message
 * and part by part. All writes happen inside one `together` call, and each copied message and part
 * gets a new id in the new session.
 */
import type { Session } from "../client/records";
import type { Conversations } from "../host";
import { standing } from "./conversation";
import { ended } from "./recover";

/** A conversation of its own with everything said before the message. */
export function fork(
  conversations: Conversations,
  { id, directory, title, metadata }: Session,
  messageID: string,
): Session {
  const said = standing(conversations.messages(id), { messageID });
  return conversations.together(() => {
    const copy = conversations.createSession({ directory, title, ...(metadata && { metadata }) });
    const sessionID = copy.id;
    const ids = new Map<string, string>();
    for (const entry of said) {
      // What the agent is still at goes on in the other conversation alone.
      const { info, parts } = ended(entry, "Pas encore terminé au moment de la copie.");
      const newID = conversations.nextMessageID(sessionID);
      ids.set(info.id, newID);
      const copied = { ...info, id: newID, sessionID };
      // Parents are looked up among the messages copied so far, so a request must come before its
      // answer in `said`. A parent that was not copied keeps its old id.
      if (copied.role === "assistant")
        copied.parentID = ids.get(copied.parentID) ?? copied.parentID;
      conversations.saveMessage(copied);
      for (const part of parts) {
        const partID = conversations.nextPartID(sessionID);
        conversations.savePart({ ...part, id: partID, messageID: newID, sessionID });
      }
    }
    return copy;
  });
}

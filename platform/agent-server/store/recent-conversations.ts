/*
 * Keeps the messages and parts of up to four conversations in memory, so that repeated reads don't
 * go to the database. `read` fills an entry through `load`; the other methods change only entries
 * that are there, and must be told of each stored change.
 */
import { LRUCache } from "lru-cache";
import type { Message, Part } from "../client/records";

export interface StoredMessage {
  info: Message;
  parts: Part[];
}

/** Conversations as they stand in the database, for the agent: each of its steps reads all of one. */
export class RecentConversations {
  private readonly known = new LRUCache<string, Map<string, StoredMessage>>({ max: 4 });

  read(sessionID: string, load: () => StoredMessage[]): StoredMessage[] {
    let messages = this.known.get(sessionID);
    if (!messages) {
      messages = new Map(load().map((message) => [message.info.id, message]));
      this.known.set(sessionID, messages);
    }
    // Readers keep what they got, whatever comes later.
    return [...messages.values()].map(({ info, parts }) => ({ info, parts: [...parts] }));
  }

  saveMessage(info: Message): void {
    const messages = this.known.get(info.sessionID);
    // Setting a known id keeps its place in the map, and its parts stay.
    messages?.set(info.id, { info, parts: messages.get(info.id)?.parts ?? [] });
  }

  savePart(part: Part): void {
    const parts = this.known.get(part.sessionID)?.get(part.messageID)?.parts;
    // Without its message the part has no place: the entry goes, and the next `read` loads it
    // whole.
    if (!parts) {
      this.forget(part.sessionID);
      return;
    }
    // A known part is replaced where it stands; a new one goes last.
    const place = parts.findIndex(({ id }) => id === part.id);
    parts.splice(place < 0 ? parts.length : place, 1, part);
  }

  removeMessage(sessionID: string, messageID: string): void {
    this.known.get(sessionID)?.delete(messageID);
  }

  forget(sessionID: string): void {
    this.known.delete(sessionID);
  }
}

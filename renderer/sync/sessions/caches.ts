import { produce, unwrap } from "solid-js/store";
import type { Session } from "../../../platform/agent-server/client";
import type { DirectoryReader, DirectoryStore, DirectoryWriter } from "../stores/directory-store";

export const SESSION_CACHE_LIMIT = 40;

/** What is loaded of a session besides its place in the list. */
const caches = [
  "message",
  "todo",
  "session_diff",
  "session_status",
  "permission",
  "question",
] as const;

export type SetSessionTodo = (sessionID: string, todos?: DirectoryStore["todo"][string]) => void;

/** Deletes what is loaded of some sessions; to be called inside one change of the store. */
export function dropSessionCaches(store: DirectoryStore, sessionIDs: readonly string[]): void {
  const dropped = new Set(sessionIDs.filter(Boolean));
  if (dropped.size === 0) return;
  for (const [messageID, parts] of Object.entries(store.part)) {
    if (!parts.some((part) => dropped.has(part.sessionID))) continue;
    for (const part of parts) delete store.part_text_accum_delta[part.id];
    delete store.part[messageID];
  }
  for (const sessionID of dropped) {
    for (const cache of caches) delete store[cache][sessionID];
  }
}

export function cleanupSessionCaches(
  setStore: DirectoryWriter,
  sessionID: string,
  setSessionTodo: SetSessionTodo,
): void {
  if (!sessionID) return;
  setSessionTodo(sessionID);
  setStore(produce((store) => dropSessionCaches(store, [sessionID])));
}

/** Deletes what is loaded of sessions that left the list. */
export function cleanupDroppedSessionCaches(
  store: DirectoryReader,
  setStore: DirectoryWriter,
  kept: readonly Session[],
  setSessionTodo: SetSessionTodo,
): void {
  const held = unwrap(store);
  const loaded = new Set(caches.flatMap((cache) => Object.keys(held[cache])));
  for (const [part] of Object.values(held.part)) {
    if (part?.sessionID) loaded.add(part.sessionID);
  }
  for (const session of kept) loaded.delete(session.id);
  if (loaded.size === 0) return;
  for (const sessionID of loaded) setSessionTodo(sessionID);
  setStore(produce((draft) => dropSessionCaches(draft, [...loaded])));
}

/** Marks a session as used last and tells which ones must give up what they loaded. */
export function pickSessionCacheEvictions(input: {
  seen: Set<string>;
  keep: string;
  limit: number;
  preserve?: Iterable<string>;
}): string[] {
  const { seen, keep, limit } = input;
  const staying = new Set([keep, ...(input.preserve ?? [])]);
  seen.delete(keep);
  seen.add(keep);
  const evicted: string[] = [];
  for (const sessionID of seen) {
    if (seen.size - evicted.length <= limit) break;
    if (!staying.has(sessionID)) evicted.push(sessionID);
  }
  for (const sessionID of evicted) seen.delete(sessionID);
  return evicted;
}

import { produce, unwrap } from "solid-js/store";
import type { Session } from "../../../platform/agent-server/client";
import type { DirectoryReader, DirectoryStore, DirectoryWriter } from "../stores/directory-store";

export const SESSION_CACHE_LIMIT = 40;

/** What a screen loads of a session, and loads again when it is missing. */
const caches = ["message", "todo", "session_diff"] as const;

/** What only events tell: whether a session works, and what it waits for. */
const states = ["session_status", "permission", "question"] as const;

export function dropStreamedText(store: DirectoryStore, messageID: string): void {
  for (const part of store.part[messageID] ?? []) delete store.part_text_accum_delta[part.id];
}

export function dropParts(store: DirectoryStore, messageID: string): void {
  dropStreamedText(store, messageID);
  delete store.part[messageID];
}

/** Deletes what is loaded of some sessions; to be called inside one change of the store. */
function dropSessionCaches(store: DirectoryStore, sessionIDs: readonly string[]): void {
  const dropped = new Set(sessionIDs.filter(Boolean));
  if (dropped.size === 0) return;
  for (const [messageID, parts] of Object.entries(store.part)) {
    if (parts.some((part) => dropped.has(part.sessionID))) dropParts(store, messageID);
  }
  for (const sessionID of dropped) {
    for (const cache of caches) delete store[cache][sessionID];
  }
}

/** Where a session that is loaded leaves its traces. */
export interface LoadedSessions {
  readonly setStore: DirectoryWriter;
  /** Sessions that screens have open, the one used last at the end. */
  readonly opened: Set<string>;
  /** Clears what is known of sessions outside the folder's store. */
  readonly forget: (sessionIDs: readonly string[]) => void;
}

export function cleanupSessionCaches(
  { setStore, opened, forget }: LoadedSessions,
  sessionIDs: readonly string[],
): void {
  if (sessionIDs.length === 0) return;
  for (const sessionID of sessionIDs) opened.delete(sessionID);
  forget(sessionIDs);
  setStore(produce((store) => dropSessionCaches(store, sessionIDs)));
}

/** Deletes all that is known of a session that was deleted or archived. */
export function forgetSession(target: LoadedSessions, sessionID: string): void {
  cleanupSessionCaches(target, [sessionID]);
  target.setStore(
    produce((store) => {
      for (const state of states) delete store[state][sessionID];
    }),
  );
}

/** Deletes what is loaded of sessions that are neither listed nor open. */
export function cleanupDroppedSessionCaches(
  target: LoadedSessions & { readonly store: DirectoryReader },
  kept: readonly Session[],
): void {
  const held = unwrap(target.store);
  const loaded = new Set(caches.flatMap((cache) => Object.keys(held[cache])));
  for (const [part] of Object.values(held.part)) {
    if (part?.sessionID) loaded.add(part.sessionID);
  }
  for (const sessionID of target.opened) loaded.delete(sessionID);
  for (const session of kept) loaded.delete(session.id);
  cleanupSessionCaches(target, [...loaded]);
}

/** After a gap in the events nobody catches up with sessions that no screen has open. */
export function dropUnopened(store: DirectoryStore, opened: ReadonlySet<string>): void {
  const held = new Set(caches.flatMap((cache) => Object.keys(store[cache])));
  dropSessionCaches(
    store,
    [...held].filter((sessionID) => !opened.has(sessionID)),
  );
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

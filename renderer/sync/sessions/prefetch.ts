/*
 * Remembers, for the whole module and across scopes, how far each session's messages are loaded
 * and which prefetches are running. Runs of the same session share one promise, and clearing a
 * session raises its version so that a run begun earlier can tell it is outdated. A task has to
 * ask isSessionPrefetchCurrent before it stores anything, because clearing doesn't stop it.
 */
import { ScopedKey } from "../../foundation/storage/keys";

const SESSION_PREFETCH_TTL = 15_000;

/** How far a session's messages are loaded. */
interface SessionPrefetch {
  readonly limit: number;
  /** Where the next older page starts. */
  readonly cursor?: string;
  readonly complete: boolean;
  readonly at: number;
}

const entries = new Map<string, SessionPrefetch>();
/**
 * Outlives the entries on purpose of the comparison: were a version deleted, it would count from 0
 * again and a task begun at 0 would pass as current.
 */
const versions = new Map<string, number>();
const running = new Map<string, Promise<void>>();

interface Place {
  readonly scope: string;
  readonly directory: string;
  readonly sessionID: string;
}

const keyOf = ({ scope, directory, sessionID }: Place) =>
  ScopedKey.from(scope, directory, sessionID);

function forget(key: string) {
  versions.set(key, (versions.get(key) ?? 0) + 1);
  entries.delete(key);
  running.delete(key);
}

export const getSessionPrefetch = (scope: string, directory: string, sessionID: string) =>
  entries.get(keyOf({ scope, directory, sessionID }));

export const getSessionPrefetchPromise = (scope: string, directory: string, sessionID: string) =>
  running.get(keyOf({ scope, directory, sessionID }));

export function setSessionPrefetch({
  limit,
  cursor,
  complete,
  at = Date.now(),
  ...place
}: Place & Omit<SessionPrefetch, "at"> & { at?: number }): void {
  // Replaces the whole record, and without a given time its age starts anew.
  entries.set(keyOf(place), { limit, cursor, complete, at });
}

export function clearSessionPrefetch(
  scope: string,
  directory: string,
  sessionIDs: readonly string[],
): void {
  for (const sessionID of sessionIDs.filter(Boolean))
    forget(keyOf({ scope, directory, sessionID }));
}

export function clearSessionPrefetchDirectory(scope: string, directory: string): void {
  const prefix = ScopedKey.prefix(scope, directory);
  // Both maps are needed: a first prefetch has a promise but no entry yet. The keys are copied
  // into a set, so each session's version rises once.
  for (const key of new Set([...entries.keys(), ...running.keys()])) {
    if (key.startsWith(prefix)) forget(key);
  }
}

export function clearSessionPrefetchInflight(scope: string): void {
  const prefix = ScopedKey.prefix(scope);
  // Leaves versions and entries alone: a task under way still counts as current, but the next run
  // starts its own instead of joining it.
  for (const key of running.keys()) if (key.startsWith(prefix)) running.delete(key);
}

/** False once the session was cleared: a prefetch that ran meanwhile must store nothing. */
export const isSessionPrefetchCurrent = (
  scope: string,
  directory: string,
  sessionID: string,
  version: number,
) => (versions.get(keyOf({ scope, directory, sessionID })) ?? 0) === version;

export function runSessionPrefetch({
  task,
  ...place
}: Place & { task: (version: number) => Promise<void> }): Promise<void> {
  const key = keyOf(place);
  const known = running.get(key);
  if (known) return known;
  const started = task(versions.get(key) ?? 0).finally(() => {
    // After a clear, a newer run may hold this key, and its promise must stay when the older one
    // settles.
    if (running.get(key) === started) running.delete(key);
  });
  running.set(key, started);
  return started;
}

export function shouldSkipSessionPrefetch(input: {
  message: boolean;
  info?: SessionPrefetch;
  chunk: number;
  now?: number;
}): boolean {
  const { message, info, chunk, now = Date.now() } = input;
  // Messages without a record count as reason enough to skip; with neither, the prefetch goes
  // ahead.
  if (!info) return message;
  // Strictly more than a chunk: with a chunk of 80, an incomplete record of 280 is skipped at any
  // age, one of 80 only while it is younger than 15 seconds.
  if (message && (info.complete || info.limit > chunk)) return true;
  return now - info.at < SESSION_PREFETCH_TTL;
}

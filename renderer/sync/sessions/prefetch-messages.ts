/*
 * Fetches a session's newest messages in the background and merges them into the folder's store.
 * The request runs as a task of runSessionPrefetch, which hands it a version; when the answer
 * arrives, the version and the caller's isWanted decide whether anything is written. Only then are
 * other sessions evicted, the messages and parts stored, and the extent recorded for a later
 * opening to pick up.
 */
import { batch } from "solid-js";
import { reconcile, unwrap } from "solid-js/store";
import { pathKey } from "../../foundation/storage/keys";
import { isShownPart } from "../records/normalise";
import { mergeById } from "../records/sorted";
import type { SyncRoot } from "../root/sync-root";
import { cleanupSessionCaches } from "./caches";
import { fetchMessages } from "./message-pages";
import { isSessionPrefetchCurrent, runSessionPrefetch, setSessionPrefetch } from "./prefetch";

/** What the caller of a prefetch decides once its answer is there. */
interface Prefetch {
  readonly directory: string;
  readonly sessionID: string;
  readonly limit: number;
  /** False when nobody wants the answer any more. */
  isWanted(): boolean;
  /** Sessions that give up their messages for these. */
  evictions(): readonly string[];
}

/** Loads a session's newest messages before anybody opens it. Fails silently: opening loads them. */
export function prefetchMessages(root: SyncRoot, prefetch: Prefetch): Promise<void> {
  const { directory, sessionID, limit, isWanted, evictions } = prefetch;
  const { scope } = root;
  const key = pathKey(directory);

  async function load(version: number) {
    const isCurrent = () => isSessionPrefetchCurrent(scope, key, sessionID, version);
    await root.read(
      directory,
      "message.",
      () => fetchMessages(root.client(directory), { sessionID, limit }),
      ({ messages, parts, cursor, complete }) => {
        // Checked before the first write, so a late answer neither evicts another session nor
        // brings back messages that were cleared.
        if (!isWanted() || !isCurrent()) return;
        const target = root.loadedSessions(directory);
        const { setStore } = target;
        // The raw object behind the store, not a copy: the reads below come after the eviction and
        // see what it left.
        const held = unwrap(target.store);
        batch(() => {
          cleanupSessionCaches(target, evictions());
          // Merged rather than replaced, so messages already held, such as those events have
          // added, survive a page that lacks them.
          const merged = mergeById(held.message[sessionID] ?? [], messages);
          setStore("message", sessionID, reconcile(merged, { key: "id" }));
          for (const { id } of messages) {
            const loaded = (parts.get(id) ?? []).filter(isShownPart);
            const all = mergeById(held.part[id] ?? [], loaded);
            // With neither held nor loaded parts to show, no entry is written for the message.
            if (all.length > 0) setStore("part", id, reconcile(all, { key: "id" }));
          }
        });
        const state = { limit: messages.length, cursor, complete };
        setSessionPrefetch({ scope, directory: key, sessionID, ...state });
      },
    );
  }

  // Failures end here, so the promise that callers share resolves either way.
  const task = (version: number) => load(version).catch(() => {});
  // If a prefetch of this session is running already, its promise comes back and this task isn't
  // started: the limit, isWanted and evictions of the first caller count.
  return runSessionPrefetch({ scope, directory: key, sessionID, task });
}

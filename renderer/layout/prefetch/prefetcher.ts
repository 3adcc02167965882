/*
 * Loads messages ahead of the user, around the session the route names. Effects follow the route
 * and the session list and hand neighbouring sessions to one queue per folder, whose runner calls
 * `prefetchMessages`. The sets in `kept` bound how many sessions a folder holds, while `token`
 * tells which navigation a load was started for. The two returned functions let other code warm
 * sessions by the same path.
 */
import { createEffect, on, untrack } from "solid-js";
import { unwrap } from "solid-js/store";
import { pathKey } from "../../foundation/storage/keys";
import { useServerSync } from "../../sync/bundles/contexts";
import { pickSessionCacheEvictions } from "../../sync/sessions/caches";
import {
  clearSessionPrefetchInflight,
  getSessionPrefetch,
  shouldSkipSessionPrefetch,
} from "../../sync/sessions/prefetch";
import { prefetchMessages } from "../../sync/sessions/prefetch-messages";
import type { Place } from "../navigation/place";
import { PrefetchQueue, type Priority } from "./queue";

const CHUNK = 200;
const NEIGHBOURS = 4;
const PREFETCH_MAX_SESSIONS_PER_DIR = 10;

interface Listed {
  readonly id: string;
  readonly directory: string;
}

/** Loads the messages of sessions that the user is likely to open next. */
export function createPrefetcher({
  params,
  currentDir,
  currentSessions,
  visibleSessionDirs,
}: Place) {
  // The session page reads this root's stores.
  const sync = useServerSync();
  const queues = new Map<string, PrefetchQueue>();
  const kept = new Map<string, Set<string>>();
  // Raised when the route changes. A load remembers the value it started with, so its `isWanted`
  // turns false once the user has moved on.
  let token = 0;

  // Stores the set it creates, so that the size `prefetch` measures is that of the very set handed
  // to the evictions as `seen`.
  function keptOf(directory: string) {
    const known = kept.get(directory) ?? new Set<string>();
    kept.set(directory, known);
    return known;
  }

  function load(directory: string, sessionID: string) {
    const started = token;
    return prefetchMessages(sync, {
      directory,
      sessionID,
      limit: CHUNK,
      isWanted: () => started === token,
      // A function, so the opened sessions and the route are read when it is called, not when the
      // load starts. The routed session is preserved only if its folder is the one being loaded.
      evictions: () =>
        pickSessionCacheEvictions({
          seen: keptOf(directory),
          keep: sessionID,
          limit: PREFETCH_MAX_SESSIONS_PER_DIR,
          preserve: [
            ...sync.loadedSessions(directory).opened,
            ...(params.id && pathKey(directory) === pathKey(currentDir()) ? [params.id] : []),
          ],
        }),
    });
  }

  function prefetch({ id, directory }: Listed, priority: Priority = "low") {
    if (!directory) return;
    // Looking the messages up through `unwrap` keeps a calling effect from subscribing to them.
    const messages = unwrap(sync.peek(directory, { bootstrap: false })[0]).message[id];
    const info = getSessionPrefetch(sync.scope, pathKey(directory), id);
    const input = { message: messages !== undefined, chunk: CHUNK, ...(info && { info }) };
    if (shouldSkipSessionPrefetch(input)) return;
    const known = keptOf(directory);
    // With ten sessions kept, an eleventh gets in only at high priority; one that is already among
    // the ten passes at either.
    const isFull = known.size >= PREFETCH_MAX_SESSIONS_PER_DIR && !known.has(id);
    if (isFull && priority === "low") return;
    const queue = queues.get(directory) ?? new PrefetchQueue((each) => load(directory, each));
    queues.set(directory, queue);
    queue.add(id, priority);
  }

  function warmAround(sessions: readonly Listed[], index: number) {
    // For index 5 the order is 6, 4, 7, 3, 8, 2, 9, 1, the first two at high priority. Places
    // beyond either end are undefined and skipped.
    for (let distance = 1; distance <= NEIGHBOURS; distance++) {
      for (const session of [sessions[index + distance], sessions[index - distance]]) {
        if (session) prefetch(session, distance === 1 ? "high" : "low");
      }
    }
  }

  createEffect(
    on(
      () => [params.dir, params.id],
      () => {
        // Emptying the queues does not stop loads under way; the raised token marks those as
        // unwanted. If this ran after the effect that warms neighbours, it would drop what that
        // one had just queued.
        token++;
        clearSessionPrefetchInflight(sync.scope);
        for (const queue of queues.values()) queue.clear();
        queues.clear();
      },
    ),
  );

  createEffect(() => {
    const shown = new Set(visibleSessionDirs());
    for (const directory of [...kept.keys()]) if (!shown.has(directory)) kept.delete(directory);
  });

  createEffect(() => {
    const sessions = currentSessions();
    const [first] = sessions;
    // Without a routed session the walk starts at the first one, which is then fetched as well. A
    // routed session that is not listed gives -1, and nothing is warmed.
    const index = params.id ? sessions.findIndex(({ id }) => id === params.id) : 0;
    if (!first || index < 0) return;
    untrack(() => {
      if (!params.id) prefetch(first, "high");
      warmAround(sessions, index);
    });
  });

  return { prefetch, warmAround };
}

export type SessionPrefetcher = ReturnType<typeof createPrefetcher>;

import { batch, onCleanup, untrack } from "solid-js";
import { reconcile, unwrap } from "solid-js/store";
import type { FerrolinClient, Todo } from "../../../platform/agent-server/client";
import { pathKey } from "../../foundation/storage/keys";
import type { ServerEvents } from "../events/event-reader";
import { searchById } from "../records/sorted";
import type { ReadAnswer } from "../root/answers";
import type { ChildOptions } from "../root/child-stores";
import type { DirectoryHandle } from "../stores/directory-store";
import type { ServerGlobalStore } from "../stores/global-store";
import {
  cleanupSessionCaches,
  type LoadedSessions,
  pickSessionCacheEvictions,
  SESSION_CACHE_LIMIT,
} from "./caches";
import { createMessagePages } from "./message-pages";
import { createOptimisticMessages } from "./optimistic";
import { getSessionPrefetchPromise } from "./prefetch";
import { createSessionReads } from "./session-reads";

interface Force {
  readonly force?: boolean;
}

/** What a folder's screens share with the root of their server. */
export interface DirectorySyncRoot {
  readonly scope: string;
  readonly data: ServerGlobalStore;
  readonly child: (directory: string, options?: ChildOptions) => DirectoryHandle;
  readonly client: (directory: string) => FerrolinClient<true>;
  readonly events: Pick<ServerEvents, "on">;
  readonly read: ReadAnswer;
  readonly loadedSessions: (directory: string) => LoadedSessions;
  readonly setSessionTodo: (sessionID: string, todos: readonly Todo[]) => void;
  readonly toggleMcp: (directory: string, name: string) => Promise<void>;
}

/** The sessions of one folder: what the event stream does not bring by itself. */
export function createDirectorySync(directory: string, root: DirectorySyncRoot) {
  const client = root.client(directory);
  const [store, setStore] = root.child(directory, { mcp: true });
  const inflight = new Map<string, Promise<void>>();
  const loaded = root.loadedSessions(directory);
  // The same Set that cleanupSessionCaches deletes from, so a session forgotten through events
  // stops being tracked here too. Its order is the order of use, the latest at the end.
  const seen = loaded.opened;

  const isTracked = (sessionID: string) => seen.has(sessionID);
  const prefetchKey = pathKey(directory);
  // No folder given means this one; otherwise path keys are compared, so spellings with the same
  // key count as one folder.
  const isOwn = (other?: string) => other === undefined || pathKey(other) === prefetchKey;
  const optimistic = createOptimisticMessages({
    isOwn,
    handleOf: (other) =>
      other === undefined || isOwn(other) ? [store, setStore] : root.child(other),
  });
  const { scope, read, setSessionTodo } = root;
  const access = { directory, client, read, store, setStore, isTracked };
  const pages = createMessagePages({ ...access, scope, optimistic });
  const reads = createSessionReads({ ...access, setSessionTodo });

  /** Two requests for one thing are one request. */
  function runInflight(key: string, task: () => Promise<void>): Promise<void> {
    const known = inflight.get(key);
    if (known) return known;
    // The entry goes after a failure as well, so the next call tries again. finally runs its
    // callback later, so the deletion cannot come before the set below.
    const running = task().finally(() => inflight.delete(key));
    inflight.set(key, running);
    return running;
  }

  function forget(sessionIDs: readonly string[]) {
    if (sessionIDs.length === 0) return;
    // One batch, so screens do not see a session with its messages gone while the rest is still
    // there.
    batch(() => {
      for (const sessionID of sessionIDs) optimistic.forget(sessionID);
      cleanupSessionCaches(loaded, sessionIDs);
      pages.forget(sessionIDs);
    });
  }

  function touch(sessionID: string) {
    const { permission, question } = unwrap(store);
    // A session that waits for an answer from the user is not evicted. If enough of them wait,
    // more than the limit stay open.
    const preserve = [...seen].filter((id) => permission[id]?.length || question[id]?.length);
    const limit = SESSION_CACHE_LIMIT;
    // The session was evicted meanwhile: its messages are loaded anew.
    if (!isTracked(sessionID)) pages.forget([sessionID]);
    // Has to follow the isTracked check, because picking adds the session to seen and it would
    // look as if it had never left.
    forget(pickSessionCacheEvictions({ seen, keep: sessionID, preserve, limit }));
  }

  async function sync(sessionID: string, { force = false }: Force = {}) {
    root.child(directory);
    touch(sessionID);
    // Shows prefetched messages at once, even if the rest of the sync must wait for a running one.
    pages.seedFromPrefetch(sessionID);
    await runInflight(`sync ${sessionID}`, async () => {
      // A prefetch still under way is awaited instead of asking twice. If it fails, isLoaded stays
      // as it was and loadNewest does the work.
      const prefetch = getSessionPrefetchPromise(scope, prefetchKey, sessionID);
      if (prefetch) {
        await prefetch.catch(() => {});
        pages.seedFromPrefetch(sessionID);
      }
      // A session in the folder's list needs no request of its own unless forced; one that is not
      // listed is read singly.
      const listed = searchById(unwrap(store).session, sessionID).found;
      await Promise.all([
        listed && !force ? undefined : reads.session(sessionID),
        pages.isLoaded(sessionID) && !force ? undefined : pages.loadNewest(sessionID),
      ]);
    });
  }

  async function diff(sessionID: string, { force = false }: Force = {}) {
    root.child(directory);
    touch(sessionID);
    // A diff once held is kept until it is forced, evicted or read again by the catch-up.
    if (unwrap(store).session_diff[sessionID] && !force) return;
    await loadDiff(sessionID);
  }

  const loadDiff = (sessionID: string) =>
    runInflight(`diff ${sessionID}`, () => reads.diff(sessionID));

  async function todo(sessionID: string, { force = false }: Force = {}) {
    root.child(directory);
    touch(sessionID);
    const own = unwrap(store).todo[sessionID];
    const shared = untrack(() => root.data.session_todo[sessionID]);
    if (own) {
      if (!shared) setSessionTodo(sessionID, own);
      if (!force) return;
    }
    // What another screen has loaded is shown while the request runs. The raw value goes in, so
    // that one store does not hold a proxy of the other.
    if (shared) setStore("todo", sessionID, reconcile(unwrap(shared), { key: "id" }));
    await loadTodo(sessionID);
  }

  const loadTodo = (sessionID: string) =>
    runInflight(`todo ${sessionID}`, () => reads.todo(sessionID));

  const isChild = (sessionID: string) => {
    const { session } = unwrap(store);
    const { found, index } = searchById(session, sessionID);
    // False for a session that is not listed, so the catch-up reads singly only children it knows.
    return found && session[index]?.parentID !== undefined;
  };

  /** Reads again what the server may have told while no stream was open, the latest used first. */
  async function catchUp() {
    // A copy, since sync deletes and adds ids in seen while the loop runs. With a, b and c opened
    // in that order, c is read first and a last, each after the one before has settled.
    for (const sessionID of [...seen].reverse()) {
      // The new list has dropped it meanwhile.
      if (!seen.has(sessionID)) continue;
      // Read again for each session, as events and loads change the store between the rounds.
      const { message, session_diff, todo: todos } = unwrap(store);
      // A failed read stops neither the other reads of this session nor the sessions after it.
      await Promise.allSettled([
        message[sessionID]
          ? runInflight(`sync ${sessionID}`, () => pages.loadNewest(sessionID))
          : // It was opened while no server answered.
            sync(sessionID),
        // Lists are loaded anew without the sessions of sub-agents.
        isChild(sessionID) && reads.session(sessionID),
        session_diff[sessionID] && loadDiff(sessionID),
        todos[sessionID] && loadTodo(sessionID),
      ]);
    }
  }
  onCleanup(
    root.events.on("global", ({ type }) => {
      // Not awaited: failures inside the rounds are already settled there.
      if (type === "server.connected") void catchUp();
    }),
  );

  // Without a screen nobody catches up with lists.
  onCleanup(() =>
    batch(() => {
      // reconcile({}) removes every entry, whereas a plain empty object would be merged and leave
      // them all. Messages are not touched here.
      for (const lists of ["todo", "session_diff"] as const) setStore(lists, reconcile({}));
    }),
  );

  onCleanup(
    root.events.on(directory, ({ type, properties }) => {
      if (type !== "message.updated") return;
      // The server now has the message, so from here on its own answers decide whether it stays.
      optimistic.confirm(properties.info.sessionID, properties.info.id);
    }),
  );

  return {
    data: store,
    set: setStore,
    // A getter, so a screen that reads it follows the store instead of keeping the first value.
    get status() {
      return store.status;
    },
    get ready() {
      return store.status !== "loading";
    },
    get project() {
      return root.data.project.find((project) => project.id === store.project);
    },
    get directory() {
      return store.path.directory;
    },
    session: {
      get(sessionID: string) {
        const { found, index } = searchById(store.session, sessionID);
        return found ? store.session[index] : undefined;
      },
      sync,
      diff,
      todo,
      history: {
        more: pages.hasOlder,
        loading: pages.isLoading,
        async loadMore(sessionID: string, count?: number) {
          root.child(directory);
          // Before the load, so that a session evicted meanwhile starts again from forgotten pages
          // and counts as tracked.
          touch(sessionID);
          await pages.loadOlder(sessionID, count);
        },
      },
      evict(sessionID: string, other?: string) {
        // For another folder only the store's caches are cleared, because the pages and sent
        // messages kept here are not that folder's.
        if (other === undefined || isOwn(other)) forget([sessionID]);
        else cleanupSessionCaches(root.loadedSessions(other), [sessionID]);
      },
      optimistic: { add: optimistic.add, remove: optimistic.remove },
    },
    mcp: { toggle: (name: string) => root.toggleMcp(directory, name) },
  };
}

export type DirectorySync = ReturnType<typeof createDirectorySync>;

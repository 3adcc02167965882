import { batch, onCleanup, untrack } from "solid-js";
import { createStore, produce, reconcile, unwrap } from "solid-js/store";
import type { FerrolinClient, Message, Part, Todo } from "../../../platform/agent-server/client";
import { pathKey } from "../../foundation/storage/keys";
import type { ServerEvents } from "../events/event-reader";
import { diffs, isShownPart, normaliseMessage } from "../records/normalise";
import { mergeById, searchById, sortById, withRecord } from "../records/sorted";
import { retry } from "../requests/retry";
import { isNotFound } from "../requests/server-error";
import type { ReadAnswer } from "../root/answers";
import type { ChildOptions } from "../root/child-stores";
import type { DirectoryHandle } from "../stores/directory-store";
import type { ServerGlobalStore } from "../stores/global-store";
import { mergeSession } from "../stores/session-list";
import {
  cleanupSessionCaches,
  dropParts,
  dropStreamedText,
  dropUnwatchedLists,
  type LoadedSessions,
  pickSessionCacheEvictions,
  SESSION_CACHE_LIMIT,
} from "./caches";
import { type MessagePage, mergeOptimisticPage, type OptimisticItem } from "./optimistic";
import { getSessionPrefetch, getSessionPrefetchPromise, setSessionPrefetch } from "./prefetch";

const initialMessagePageSize = 80;
const historyMessagePageSize = 200;

interface Force {
  readonly force?: boolean;
}

interface PageState {
  readonly limit?: number;
  readonly cursor?: string;
  readonly complete?: boolean;
  readonly loading?: boolean;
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

async function fetchMessages(
  client: FerrolinClient<true>,
  query: { sessionID: string; limit: number; before?: string },
): Promise<MessagePage> {
  const { data, response } = await retry(() => client.session.messages(query));
  const entries = data.filter(({ info }) => info?.id);
  const cursor = response.headers.get("x-next-cursor") ?? undefined;
  return {
    messages: sortById(entries.map(({ info }) => normaliseMessage(info))),
    parts: new Map(entries.map(({ info, parts }) => [info.id, sortById(parts)])),
    cursor,
    complete: cursor === undefined,
  };
}

/** The sessions of one folder: what the event stream does not bring by itself. */
export function createDirectorySync(directory: string, root: DirectorySyncRoot) {
  const client = root.client(directory);
  const [store, setStore] = root.child(directory, { mcp: true });
  const [pages, setPages] = createStore<Record<string, PageState>>({});
  const inflight = new Map<string, Promise<void>>();
  const optimistic = new Map<string, Map<string, OptimisticItem>>();
  const loaded = root.loadedSessions(directory);
  const seen = loaded.opened;

  const isTracked = (sessionID: string) => seen.has(sessionID);
  const prefetchKey = pathKey(directory);

  /** Two requests for one thing are one request. */
  function runInflight(key: string, task: () => Promise<void>): Promise<void> {
    const known = inflight.get(key);
    if (known) return known;
    const running = task().finally(() => inflight.delete(key));
    inflight.set(key, running);
    return running;
  }

  function forget(sessionIDs: readonly string[]) {
    if (sessionIDs.length === 0) return;
    batch(() => {
      for (const sessionID of sessionIDs) optimistic.delete(sessionID);
      cleanupSessionCaches(loaded, sessionIDs);
      setPages(
        produce((draft) => {
          for (const sessionID of sessionIDs) delete draft[sessionID];
        }),
      );
    });
  }

  function touch(sessionID: string) {
    const { permission, question } = unwrap(store);
    const preserve = [...seen].filter((id) => permission[id]?.length || question[id]?.length);
    const limit = SESSION_CACHE_LIMIT;
    // It left the list meanwhile, with all that was loaded of it.
    if (!isTracked(sessionID)) setPages(produce((draft) => void delete draft[sessionID]));
    forget(pickSessionCacheEvictions({ seen, keep: sessionID, preserve, limit }));
  }

  function showPage(sessionID: string, loaded: MessagePage, prepend: boolean) {
    const items = optimistic.get(sessionID);
    const { page, confirmed } = mergeOptimisticPage(loaded, [...(items?.values() ?? [])]);
    for (const messageID of confirmed) items?.delete(messageID);
    const held = unwrap(store).message[sessionID] ?? [];
    const messages = mergeById(prepend ? held : [], page.messages);
    const gone = held.filter(({ id }) => !searchById(messages, id).found);
    const shown = page.messages.map(
      ({ id }) => [id, (page.parts.get(id) ?? []).filter(isShownPart)] as const,
    );
    const state = { limit: messages.length, cursor: page.cursor, complete: page.complete };
    batch(() => {
      setStore("message", sessionID, reconcile(messages, { key: "id" }));
      setStore(
        produce((draft) => {
          for (const { id } of gone) dropParts(draft, id);
          for (const [id, parts] of shown) {
            if (parts.length > 0) dropStreamedText(draft, id);
            else dropParts(draft, id);
          }
        }),
      );
      for (const [id, parts] of shown) {
        if (parts.length > 0) setStore("part", id, reconcile(parts, { key: "id" }));
      }
      setPages(sessionID, state);
    });
    setSessionPrefetch({ scope: root.scope, directory: prefetchKey, sessionID, ...state });
  }

  async function loadMessages(sessionID: string, limit: number, before?: string) {
    if (untrack(() => pages[sessionID]?.loading)) return;
    setPages(sessionID, { loading: true });
    try {
      await root.read(
        directory,
        "message.",
        () => fetchMessages(client, { sessionID, limit, ...(before && { before }) }),
        (page) => {
          if (isTracked(sessionID)) showPage(sessionID, page, before !== undefined);
        },
      );
    } catch (error) {
      if (isTracked(sessionID) || !isNotFound(error)) throw error;
    } finally {
      if (isTracked(sessionID)) setPages(sessionID, { loading: false });
      else setPages(produce((draft) => void delete draft[sessionID]));
    }
  }

  async function loadSession(sessionID: string) {
    try {
      await root.read(
        directory,
        "session.",
        () => retry(() => client.session.get({ sessionID })),
        ({ data }) => {
          if (isTracked(sessionID) && data) mergeSession({ store, setStore }, data);
        },
      );
    } catch (error) {
      if (isTracked(sessionID) || !isNotFound(error)) throw error;
    }
  }

  /** As much as is shown already, with what events have added. */
  const pageSize = (sessionID: string) =>
    Math.max(initialMessagePageSize, unwrap(store).message[sessionID]?.length ?? 0);

  async function reloadMessages(sessionID: string) {
    await inflight.get(`history ${sessionID}`)?.catch(() => {});
    await runInflight(`sync ${sessionID}`, () => loadMessages(sessionID, pageSize(sessionID)));
  }

  /** A session that was fetched ahead of time needs no first page. */
  function seedFromPrefetch(sessionID: string) {
    const entry = getSessionPrefetch(root.scope, prefetchKey, sessionID);
    const known = untrack(() => pages[sessionID]?.limit) !== undefined;
    if (!entry || known || !unwrap(store).message[sessionID]) return;
    const { limit, cursor, complete } = entry;
    setPages(sessionID, { limit, cursor, complete, loading: false });
  }

  async function sync(sessionID: string, { force = false }: Force = {}) {
    root.child(directory);
    touch(sessionID);
    seedFromPrefetch(sessionID);
    await runInflight(`sync ${sessionID}`, async () => {
      const prefetch = getSessionPrefetchPromise(root.scope, prefetchKey, sessionID);
      if (prefetch) {
        await prefetch.catch(() => {});
        seedFromPrefetch(sessionID);
      }
      const listed = searchById(unwrap(store).session, sessionID).found;
      const known = untrack(() => pages[sessionID]?.limit) !== undefined;
      const cached = known && unwrap(store).message[sessionID] !== undefined;
      await Promise.all([
        listed && !force ? undefined : loadSession(sessionID),
        cached && !force ? undefined : loadMessages(sessionID, pageSize(sessionID)),
      ]);
    });
  }

  async function diff(sessionID: string, { force = false }: Force = {}) {
    root.child(directory);
    touch(sessionID);
    if (unwrap(store).session_diff[sessionID] && !force) return;
    await loadDiff(sessionID);
  }

  const loadDiff = (sessionID: string) =>
    runInflight(`diff ${sessionID}`, () =>
      root.read(
        directory,
        "session.",
        () => retry(() => client.session.diff({ sessionID })),
        ({ data }) => {
          if (!isTracked(sessionID)) return;
          setStore("session_diff", sessionID, reconcile(diffs(data), { key: "file" }));
        },
      ),
    );

  async function todo(sessionID: string, { force = false }: Force = {}) {
    root.child(directory);
    touch(sessionID);
    const own = unwrap(store).todo[sessionID];
    const shared = untrack(() => root.data.session_todo[sessionID]);
    if (own) {
      if (!shared) root.setSessionTodo(sessionID, own);
      if (!force) return;
    }
    if (shared) setStore("todo", sessionID, reconcile(unwrap(shared), { key: "id" }));
    await loadTodo(sessionID);
  }

  const loadTodo = (sessionID: string) =>
    runInflight(`todo ${sessionID}`, () =>
      root.read(
        directory,
        "todo.",
        () => retry(() => client.session.todo({ sessionID })),
        ({ data }) => {
          if (!isTracked(sessionID)) return;
          const todos = data ?? [];
          setStore("todo", sessionID, reconcile(todos, { key: "id" }));
          root.setSessionTodo(sessionID, todos);
        },
      ),
    );

  const isChild = (sessionID: string) => {
    const { session } = unwrap(store);
    const { found, index } = searchById(session, sessionID);
    return found && session[index]?.parentID !== undefined;
  };

  /** Reads again what the server may have told while no stream was open, the latest used first. */
  async function catchUp() {
    for (const sessionID of [...seen].reverse()) {
      const { message, session_diff, todo: todos } = unwrap(store);
      await Promise.allSettled([
        message[sessionID] && reloadMessages(sessionID),
        // Lists are loaded anew without the sessions of sub-agents.
        isChild(sessionID) && loadSession(sessionID),
        session_diff[sessionID] && loadDiff(sessionID),
        todos[sessionID] && loadTodo(sessionID),
      ]);
    }
  }
  onCleanup(
    root.events.on("global", ({ type }) => {
      if (type === "server.connected") void catchUp();
    }),
  );

  // Without a screen nobody catches up with lists.
  onCleanup(() => setStore(produce((draft) => dropUnwatchedLists(draft, new Set()))));

  // From here on the server knows the message: whether it stays is no longer ours to say.
  onCleanup(
    root.events.on(directory, ({ type, properties }) => {
      if (type === "message.updated") {
        optimistic.get(properties.info.sessionID)?.delete(properties.info.id);
      }
    }),
  );

  const more = (sessionID: string) => {
    const page = pages[sessionID];
    if (!store.message[sessionID] || page?.limit === undefined || page.complete) return false;
    return page.cursor !== undefined;
  };

  async function loadMore(sessionID: string, count = historyMessagePageSize) {
    root.child(directory);
    touch(sessionID);
    const page = untrack(() => ({ ...pages[sessionID] }));
    if (page.loading || page.complete || page.cursor === undefined) return;
    await runInflight(`history ${sessionID}`, () => loadMessages(sessionID, count, page.cursor));
  }

  interface OptimisticPlace {
    readonly directory?: string;
    readonly sessionID: string;
  }

  const isOwn = (other?: string) => other === undefined || pathKey(other) === prefetchKey;
  const handleOf = (other?: string): DirectoryHandle =>
    other === undefined || isOwn(other) ? [store, setStore] : root.child(other);

  return {
    data: store,
    set: setStore,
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
        more,
        loading: (sessionID: string) => pages[sessionID]?.loading ?? false,
        loadMore,
      },
      evict(sessionID: string, other?: string) {
        if (other === undefined || isOwn(other)) forget([sessionID]);
        else cleanupSessionCaches(root.loadedSessions(other), [sessionID]);
      },
      optimistic: {
        add(input: OptimisticPlace & { message: Message; parts: readonly Part[] }) {
          const { sessionID, message } = input;
          const parts = sortById(input.parts);
          if (isOwn(input.directory)) {
            const items = optimistic.get(sessionID) ?? new Map<string, OptimisticItem>();
            optimistic.set(sessionID, items.set(message.id, { message, parts }));
          }
          const [target, setTarget] = handleOf(input.directory);
          batch(() => {
            const messages = unwrap(target).message[sessionID] ?? [];
            setTarget("message", sessionID, withRecord(messages, message));
            setTarget("part", message.id, parts);
          });
        },
        remove(input: OptimisticPlace & { messageID: string }) {
          const { sessionID, messageID } = input;
          if (isOwn(input.directory)) optimistic.get(sessionID)?.delete(messageID);
          const [, setTarget] = handleOf(input.directory);
          setTarget(
            produce((draft) => {
              const messages = draft.message[sessionID];
              const { found, index } = searchById(messages ?? [], messageID);
              if (found) messages?.splice(index, 1);
              delete draft.part[messageID];
            }),
          );
        },
      },
    },
    mcp: { toggle: (name: string) => root.toggleMcp(directory, name) },
  };
}

export type DirectorySync = ReturnType<typeof createDirectorySync>;

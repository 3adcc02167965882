/*
 * Joins the parts that mirror one agent server and gives screens a single object to use.
 * bootstrapInstance fills a folder's store, followEvents reaches stores that exist already, and
 * folders to be read again pass through refreshQueue, which starts a bootstrap or just a session
 * list load. The parts call each other through closures, some over constants declared further
 * down, so those callbacks must not run before createSyncRoot has got that far. Cleanup sets
 * ended, which keeps late failures from showing a toast.
 */
import type { QueryClient } from "@tanstack/solid-query";
import { getOwner, onCleanup, onMount, untrack } from "solid-js";
import { unwrap } from "solid-js/store";
import type { FerrolinClient } from "../../../platform/agent-server/client";
import { pathKey } from "../../foundation/storage/keys";
import type { Translate } from "../../i18n/template";
import { showToast } from "../../kit/toast/toast";
import type { ServerEvents } from "../events/event-reader";
import { retry } from "../requests/retry";
import { formatServerError } from "../requests/server-error";
import { clearSessionPrefetch, clearSessionPrefetchDirectory } from "../sessions/prefetch";
import type { DirectoryEventTarget } from "../stores/directory-events";
import type { DirectoryHandle, DirectoryWriter } from "../stores/directory-store";
import type { ServerNews } from "../stores/global-events";
import type { ServerGlobalStore } from "../stores/global-store";
import { afterPaint } from "./after-paint";
import { createAnswerReader, firstConnection } from "./answers";
import { bootstrapDirectory } from "./bootstrap";
import { createChildStores } from "./child-stores";
import { followEvents } from "./follow-events";
import { makeQueryOptionsApi } from "./queries";
import { createRefreshQueue } from "./refresh-queue";
import { createServerStore } from "./server-store";
import { createSessionLists } from "./session-lists";

/** The server's events and clients, as its bundle offers them. */
interface ServerAccess {
  readonly scope: string;
  readonly client: FerrolinClient<true>;
  readonly event: ServerEvents;
  createClient(options: { directory: string; throwOnError: true }): FerrolinClient<true>;
}

/** Mirrors one agent server: its server-wide store, and a store for each folder in use. */
export function createSyncRoot(input: {
  access: ServerAccess;
  news: ServerNews;
  queryClient: QueryClient;
  translate: Translate;
  /** What people call the company of a folder. */
  nameOf: (directory: string) => Promise<string>;
}) {
  const { access, news, queryClient, translate, nameOf } = input;
  const { scope } = access;
  // onCleanup needs an owner: without one, the disposal at the end of this function would never
  // run.
  const owner = getOwner();
  if (!owner) throw new Error("A server's stores need an owner");

  const clients = new Map<string, FerrolinClient<true>>();
  const booting = new Map<string, Promise<void>>();
  let ended = false;

  // One client for each path key, made on first use with the spelling that came first, and dropped
  // when the folder's store is disposed of.
  function sdkFor(directory: string): FerrolinClient<true> {
    const key = pathKey(directory);
    const client = clients.get(key) ?? access.createClient({ directory, throwOnError: true });
    clients.set(key, client);
    return client;
  }

  const queryOptions = makeQueryOptionsApi(scope, access.client, sdkFor);
  const server = createServerStore(queryClient, queryOptions);
  const { store, setStore, setSessionTodo } = server;

  const refreshQueue = createRefreshQueue({
    // updateConfig sets this flag. It is read from the raw store, so an effect that pushes a
    // folder does not come to depend on it.
    paused: () => unwrap(store).reload === "pending",
    key: pathKey,
    bootstrapInstance: (directory) =>
      // Of folders that are only listed, their sessions are all that is shown.
      existingTarget(directory)?.store.status === "loading"
        ? sessionLists.load(directory, { fresh: true })
        : bootstrapInstance(directory),
  });

  const reportFailure = async (
    title: "toast.project.reloadFailed.title" | "toast.session.listFailed.title",
    directory: string,
    error: unknown,
  ) => {
    const project = await nameOf(directory);
    // The server was removed: nobody waits for its answer any more.
    if (ended) return;
    showToast({
      variant: "error",
      title: translate(title, { project }),
      description: formatServerError(error, translate),
    });
  };

  async function loadCommands(directory: string, setDirectoryStore: DirectoryWriter) {
    // A failure ends here as a toast, so callers can let go of the promise, and the commands held
    // before stay.
    try {
      const { data } = await retry(() => sdkFor(directory).command.list());
      setDirectoryStore("command", data ?? []);
    } catch (error) {
      void reportFailure("toast.project.reloadFailed.title", directory, error);
    }
  }

  const children = createChildStores({
    owner,
    scope,
    queryOptions,
    queryClient,
    provider: () => store.provider,
    // Both kinds of load count, and both are kept under the same path keys.
    isBusy: (key) => booting.has(key) || sessionLists.isLoading(key),
    onBootstrap: (directory) => void bootstrapInstance(directory),
    onMcp: (directory, setDirectoryStore) => void loadCommands(directory, setDirectoryStore),
    onDispose(key) {
      // A refresh still waiting would otherwise load a folder whose store has just gone. clear
      // runs pathKey over the key once more, so pathKey has to give a key back unchanged.
      refreshQueue.clear(key);
      sessionLists.forget(key);
      clients.delete(key);
      clearSessionPrefetchDirectory(scope, key);
    },
  });

  /** What is kept of sessions outside their folder's store. */
  function forget(directory: string, sessionIDs: readonly string[]) {
    clearSessionPrefetch(scope, pathKey(directory), sessionIDs);
    for (const sessionID of sessionIDs) setSessionTodo(sessionID);
  }

  // Built anew on each call, because retainedLimit is the limit remembered at that moment and
  // undefined before the first list; a list load therefore passes its own. Inside, store means the
  // folder's store and hides the server's.
  const targetOf = (
    directory: string,
    [store, setStore]: DirectoryHandle,
  ): DirectoryEventTarget => ({
    directory,
    store,
    setStore,
    opened: children.opened(directory),
    push: refreshQueue.push,
    setSessionTodo,
    forget: (sessionIDs) => forget(directory, sessionIDs),
    retainedLimit: sessionLists.limit(directory),
    saveVcs: (vcs) => children.saveVcs(directory, vcs),
  });
  /** Events never create a store. */
  function existingTarget(directory: string): DirectoryEventTarget | undefined {
    const handle = children.existing(directory);
    return handle && targetOf(directory, handle);
  }
  /** A folder's store, kept for as long as something loads into it. */
  function hold(directory: string) {
    // Pinned first, so the store is already held when peek hands it out. The lookup must not
    // bootstrap: bootstrapInstance comes through here before booting has its entry, and would be
    // started a second time.
    const release = children.pin(directory);
    const handle = untrack(() => children.peek(directory, { bootstrap: false }));
    return { target: targetOf(directory, handle), release };
  }

  // Has to be listening before onMount starts the events, or the first connection could pass
  // unnoticed.
  const connected = firstConnection(access.event);
  const read = createAnswerReader(access.event, connected, existingTarget);

  function bootstrapInstance(directory: string): Promise<void> {
    const key = pathKey(directory);
    const running = booting.get(key);
    // A call during a running boot shares its promise, and an empty key loads nothing.
    if (!key || running) return running ?? Promise.resolve();
    const { target, release } = hold(directory);
    // Put off by a microtask, so booting has its entry before bootstrapDirectory begins and isBusy
    // or a repeated call can see it. A synchronous throw also turns into a rejection this way, and
    // the release below still happens.
    const boot = Promise.resolve().then(() =>
      untrack(() =>
        bootstrapDirectory({
          ...target,
          mcp: children.mcp(directory),
          global: store,
          sdk: sdkFor(directory),
          // Without fresh, a list already remembered as long enough would only be trimmed, not
          // asked for.
          loadSessions: () => sessionLists.load(directory, { fresh: true }),
          read,
          reportFailure: (error) =>
            void reportFailure("toast.project.reloadFailed.title", directory, error),
          queryOptions,
          queryClient,
        }),
      ),
    );
    // booting is cleared before the release, so isBusy no longer counts this boot once the pin
    // goes.
    const settled = boot.finally(() => {
      booting.delete(key);
      release();
    });
    booting.set(key, settled);
    return settled;
  }

  const sessionLists = createSessionLists({
    queryClient,
    queryKey: (directory) => queryOptions.sessions(directory).queryKey,
    // Goes through the server-wide client, since the query itself names the folder.
    list: async (query) => (await access.client.session.list(query)).data,
    read,
    hold,
    onFailure(directory, error) {
      // After cleanup a failed list is not even logged.
      if (ended) return;
      console.error("Failed to load sessions", error);
      void reportFailure("toast.session.listFailed.title", directory, error);
    },
  });

  followEvents({
    scope,
    news,
    events: access.event,
    connected,
    server,
    directories: children.directories,
    targetOf: existingTarget,
    refresh: refreshQueue.push,
  });

  onMount(async () => {
    await afterPaint();
    // The root may have been cleaned up during the wait for the paint, and then the events must
    // not start.
    if (!ended) void access.event.start();
  });
  onCleanup(() => {
    // Loads under way are not cancelled; their failures look at this flag. Disposing of the queue
    // only drops the folders that still wait.
    ended = true;
    refreshQueue.dispose();
    children.disposeAll();
  });
  void server.load();

  return {
    scope,
    data: store,
    set: setStore,
    get ready() {
      return store.ready;
    },
    child: children.child,
    peek: children.peek,
    project: {
      loadSessions: sessionLists.load,
      meta: children.projectMeta,
      icon: children.projectIcon,
    },
    todo: { set: setSessionTodo },
    read,
    queryOptions,
    disableMcp: children.disableMcp,
    client: sdkFor,
    loadedSessions: (directory: string) =>
      targetOf(directory, children.peek(directory, { bootstrap: false })),
    async toggleMcp(directory: string, name: string) {
      const [directoryStore] = children.peek(directory, { bootstrap: false });
      const client = sdkFor(directory);
      const status = untrack(() => directoryStore.mcp[name]?.status);
      // An unknown name stops here, before any request is sent.
      if (status === undefined) throw new Error(`Unknown MCP server: ${name}`);
      // The last known status decides: connected is disconnected, needs_auth starts the sign-in,
      // and any other status connects.
      if (status === "connected") await client.mcp.disconnect({ name });
      else if (status === "needs_auth") await client.mcp.auth.authenticate({ name });
      else await client.mcp.connect({ name });
      // The cached status dates from before the change, and staleTime 0 makes the query client ask
      // again.
      await queryClient.fetchQuery({ ...queryOptions.mcp(directory), staleTime: 0 });
    },
    async updateConfig(config: ServerGlobalStore["config"]) {
      // From here on refreshQueue starts no further batch, though one that is already loading
      // still finishes.
      setStore("reload", "pending");
      try {
        await access.client.global.config.update({ config });
      } finally {
        // Done after a failed update too, or the queue would stay paused. push sets no timer
        // during a pause, so resume has to start what came meanwhile.
        setStore("reload", undefined);
        refreshQueue.resume();
      }
      await Promise.all([
        server.load(),
        queryClient.invalidateQueries({
          // Matches keys that begin with this server's scope and end with "providers", whatever
          // stands between, so provider lists kept for single folders are covered along with the
          // server's.
          predicate: ({ queryKey }) => queryKey[0] === scope && queryKey.at(-1) === "providers",
        }),
      ]);
    },
  };
}

export type SyncRoot = ReturnType<typeof createSyncRoot>;

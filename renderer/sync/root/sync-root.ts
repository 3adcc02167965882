import type { QueryClient } from "@tanstack/solid-query";
import { batch, createSignal, getOwner, onCleanup, onMount, untrack } from "solid-js";
import { createStore, produce, reconcile, type SetStoreFunction, unwrap } from "solid-js/store";
import type {
  FerrolinClient,
  FolderPayload,
  Project,
  Session,
  Todo,
} from "../../../platform/agent-server/client";
import { pathKey } from "../../foundation/storage/keys";
import type { Translate } from "../../i18n/template";
import { showToast } from "../../kit/toast/toast";
import type { ServerEvents } from "../events/event-reader";
import { sortById } from "../records/sorted";
import { getFilename } from "../requests/path-names";
import { noProviders } from "../requests/provider-list";
import { retry } from "../requests/retry";
import { formatServerError } from "../requests/server-error";
import { cleanupDroppedSessionCaches } from "../sessions/caches";
import { clearSessionPrefetchDirectory } from "../sessions/prefetch";
import { estimateRootSessionTotal, loadRootSessionsWithFallback } from "../sessions/root-sessions";
import { isInUse, SESSION_RECENT_LIMIT, trimSessions } from "../sessions/trim";
import { applyDirectoryEvent, type DirectoryEventTarget } from "../stores/directory-events";
import type { DirectoryWriter } from "../stores/directory-store";
import { applyGlobalEvent } from "../stores/global-events";
import { noPath, type ServerGlobalStore } from "../stores/global-store";
import { observeQuery } from "../stores/observe-query";
import { afterPaint } from "./after-paint";
import { createAnswerReader, firstConnection } from "./answers";
import { bootstrapDirectory, bootstrapGlobal } from "./bootstrap";
import { createChildStores } from "./child-stores";
import { makeQueryOptionsApi } from "./queries";
import { createRefreshQueue } from "./refresh-queue";

/** A reconnection right after a bootstrap has nothing new to tell. */
const RECENT_BOOTSTRAP_MS = 1_500;

/** The server's events and clients, as its bundle offers them. */
interface ServerAccess {
  readonly client: FerrolinClient<true>;
  readonly event: ServerEvents;
  createClient(options: { directory: string; throwOnError: true }): FerrolinClient<true>;
}

interface SessionListOptions {
  readonly limit?: number;
  /** Asks the server even for a list that is long enough: it may have changed unheard. */
  readonly fresh?: boolean;
}

/** In what the two roots of a window differ. */
interface RootKind {
  readonly name: "ServerSync" | "GlobalSync";
  readonly scope: string;
  /** Loads commands and tool servers of every folder, not only where a screen asked for them. */
  readonly alwaysMcp: boolean;
  /** A list load that finds another running waits for it and loads again; else it joins. */
  readonly reloadsAfterRunning: boolean;
  readonly sessionsKey: (directory: string) => readonly unknown[];
  readonly onDbChanged?: (change: { tool: string; path?: string }) => void;
  readonly onAnalyticsChanged?: (change: { action: "created"; path: string; tool: string }) => void;
}

/** Mirrors one agent server: its server-wide store, and a store for each folder in use. */
export function createSyncRoot(input: {
  kind: RootKind;
  access: ServerAccess;
  queryClient: QueryClient;
  translate: Translate;
}) {
  const { kind, access, queryClient, translate } = input;
  const { scope } = kind;
  const owner = getOwner();
  if (!owner) throw new Error(`${kind.name} must be created within owner`);

  const clients = new Map<string, FerrolinClient<true>>();
  const booting = new Map<string, Promise<void>>();
  const sessionLoads = new Map<string, Promise<void>>();
  const loadedLimits = new Map<string, number>();
  const [bootedAt, setBootedAt] = createSignal(0);
  let ended = false;

  function sdkFor(directory: string): FerrolinClient<true> {
    const key = pathKey(directory);
    const client = clients.get(key) ?? access.createClient({ directory, throwOnError: true });
    clients.set(key, client);
    return client;
  }

  const queryOptions = makeQueryOptionsApi(scope, access.client, sdkFor);
  const config = observeQuery(queryClient, queryOptions.globalConfig);
  const provider = observeQuery(queryClient, () => queryOptions.providers(null));
  const path = observeQuery(queryClient, () => queryOptions.path(null));

  const [store, setStore] = createStore<ServerGlobalStore>({
    get ready() {
      return bootedAt() > 0;
    },
    project: [],
    session_todo: {},
    provider_auth: {},
    get path() {
      return path().data ?? noPath;
    },
    get provider() {
      return provider().data ?? noProviders;
    },
    get config() {
      return config().data ?? {};
    },
  });

  const setProjects = (projects: readonly Project[]) =>
    setStore("project", reconcile([...projects], { key: "id" }));

  function setSessionTodo(sessionID: string, todos?: readonly Todo[]) {
    if (todos) setStore("session_todo", sessionID, reconcile([...todos], { key: "id" }));
    else if (unwrap(store).session_todo[sessionID]) {
      setStore(
        "session_todo",
        produce((all) => void delete all[sessionID]),
      );
    }
  }

  let bootstrapping: Promise<void> | undefined;
  function bootstrap(): Promise<void> {
    bootstrapping ??= bootstrapGlobal({ queryOptions, queryClient, setProjects }).then(() => {
      bootstrapping = undefined;
      setBootedAt(Date.now());
    });
    return bootstrapping;
  }

  const refreshQueue = createRefreshQueue({
    paused: () => unwrap(store).reload === "pending",
    key: pathKey,
    bootstrapInstance,
  });

  const reportFailure = (
    title: "toast.project.reloadFailed.title" | "toast.session.listFailed.title",
    directory: string,
    error: unknown,
  ) => {
    // Nobody waits any more for what a removed server still owed.
    if (ended) return;
    showToast({
      variant: "error",
      title: translate(title, { project: getFilename(directory) }),
      description: formatServerError(error, translate),
    });
  };

  async function loadCommands(directory: string, setDirectoryStore: DirectoryWriter) {
    try {
      const { data } = await retry(() => sdkFor(directory).command.list());
      setDirectoryStore("command", data ?? []);
    } catch (error) {
      if (!kind.alwaysMcp) reportFailure("toast.project.reloadFailed.title", directory, error);
    }
  }

  const children = createChildStores({
    owner,
    scope,
    queryOptions,
    queryClient,
    provider: () => store.provider,
    isBusy: (key) => booting.has(key) || sessionLoads.has(key),
    onBootstrap: (directory) => void bootstrapInstance(directory),
    onMcp: (directory, setDirectoryStore) => void loadCommands(directory, setDirectoryStore),
    onDispose(key) {
      refreshQueue.clear(key);
      loadedLimits.delete(key);
      clients.delete(key);
      clearSessionPrefetchDirectory(scope, key);
    },
  });

  function targetOf(directory: string): DirectoryEventTarget | undefined {
    const handle = children.existing(directory);
    return (
      handle && {
        directory,
        store: handle[0],
        setStore: handle[1],
        opened: children.opened(directory),
        push: refreshQueue.push,
        setSessionTodo,
        retainedLimit: kind.reloadsAfterRunning ? loadedLimits.get(pathKey(directory)) : undefined,
        saveVcs: (vcs) => children.saveVcs(directory, vcs),
      }
    );
  }
  const read = createAnswerReader(access.event, firstConnection(access.event), targetOf);

  function bootstrapInstance(directory: string): Promise<void> {
    const key = pathKey(directory);
    const running = booting.get(key);
    if (!key || running) return running ?? Promise.resolve();
    const release = children.pin(directory);
    const boot = Promise.resolve().then(() => {
      const [directoryStore, setDirectoryStore] = children.peek(directory, { bootstrap: false });
      untrack(() =>
        bootstrapDirectory({
          directory,
          mcp: kind.alwaysMcp || children.mcp(directory),
          global: store,
          sdk: sdkFor(directory),
          store: directoryStore,
          setStore: setDirectoryStore,
          saveVcs: (vcs) => children.saveVcs(directory, vcs),
          loadSessions: () => loadSessions(directory, { fresh: true }),
          read,
          reportFailure: (error) =>
            reportFailure("toast.project.reloadFailed.title", directory, error),
          queryOptions,
          queryClient,
        }),
      );
    });
    const settled = boot.finally(() => {
      booting.delete(key);
      release();
    });
    booting.set(key, settled);
    return settled;
  }

  async function loadSessionList(directory: string, { limit = 0, fresh }: SessionListOptions) {
    const key = pathKey(directory);
    const [directoryStore, setDirectoryStore] = children.peek(directory, { bootstrap: false });
    const wantedLimit = () =>
      Math.max(unwrap(directoryStore).limit, limit, loadedLimits.get(key) ?? 0);

    const inUse = isInUse(unwrap(directoryStore), children.opened(directory));

    function keep(sessions: readonly Session[]) {
      const kept = trimSessions(sessions, { limit: wantedLimit(), inUse });
      setDirectoryStore("session", reconcile(kept, { key: "id" }));
      cleanupDroppedSessionCaches(directoryStore, setDirectoryStore, kept, setSessionTodo);
    }

    if (!fresh && loadedLimits.get(key) === wantedLimit()) {
      batch(() => keep(unwrap(directoryStore).session));
      return;
    }
    await read(
      directory,
      "session.",
      () =>
        loadRootSessionsWithFallback({
          directory,
          limit: wantedLimit() + SESSION_RECENT_LIMIT,
          list: async (query) => (await access.client.session.list(query)).data,
        }),
      (answer) => {
        const roots = sortById(answer.data).filter((session) => !session.time.archived);
        const listed = new Set(roots.map((root) => root.id));
        const isWhole = !answer.limited || answer.data.length < answer.limit;
        const others = unwrap(directoryStore).session.filter(
          (session) =>
            !listed.has(session.id) && (session.parentID || (!isWhole && inUse(session))),
        );
        const total = estimateRootSessionTotal({ ...answer, count: roots.length });
        setDirectoryStore("sessionTotal", total);
        keep([...roots, ...others]);
        loadedLimits.set(key, wantedLimit());
      },
    );
  }

  async function loadSessions(directory: string, options: SessionListOptions = {}): Promise<void> {
    const key = pathKey(directory);
    const running = sessionLoads.get(key);
    if (running) {
      await running;
      if (!kind.reloadsAfterRunning) return;
      return loadSessions(directory, options);
    }
    const release = children.pin(directory);
    const load = queryClient
      .fetchQuery({
        queryKey: kind.sessionsKey(directory),
        queryFn: () => loadSessionList(directory, options).then(() => null),
        staleTime: 0,
        retry: false,
      })
      .then(
        () => {},
        (error: unknown) => {
          if (ended) return;
          console.error("Failed to load sessions", error);
          reportFailure("toast.session.listFailed.title", directory, error);
        },
      )
      .finally(() => {
        sessionLoads.delete(key);
        release();
      });
    sessionLoads.set(key, load);
    return load;
  }

  const isRecent = () => Date.now() - untrack(bootedAt) < RECENT_BOOTSTRAP_MS;

  const stopListening = access.event.listen(({ name, details }) => {
    if (name === "global") {
      const event = details as Parameters<typeof applyGlobalEvent>[0];
      const recent = isRecent();
      applyGlobalEvent(event, {
        project: unwrap(store).project,
        setGlobalProject: setProjects,
        refresh: () => {
          if (!recent) void bootstrap();
        },
        onDbChanged: kind.onDbChanged,
        onAnalyticsChanged: kind.onAnalyticsChanged,
      });
      if (event.type !== "server.connected" && event.type !== "global.disposed") return;
      for (const key of children.directories()) {
        // What was loaded before may have changed unheard: who opens it next loads it again.
        clearSessionPrefetchDirectory(scope, key);
        if (!recent) refreshQueue.push(key);
      }
      return;
    }
    const target = targetOf(name);
    if (target) applyDirectoryEvent(details as FolderPayload, target);
  });

  onMount(async () => {
    await afterPaint();
    if (!ended) void access.event.start();
  });
  onCleanup(() => {
    ended = true;
    stopListening();
    refreshQueue.dispose();
    children.disposeAll();
  });
  void bootstrap();

  const set: SetStoreFunction<ServerGlobalStore> = setStore;

  return {
    scope,
    data: store,
    set,
    get ready() {
      return store.ready;
    },
    child: children.child,
    peek: children.peek,
    project: {
      loadSessions,
      meta: children.projectMeta,
      icon: children.projectIcon,
    },
    todo: { set: setSessionTodo },
    read,
    queryOptions,
    disableMcp: children.disableMcp,
    client: sdkFor,
    opened: children.opened,
    async toggleMcp(directory: string, name: string) {
      const [directoryStore] = children.peek(directory, { bootstrap: false });
      const client = sdkFor(directory);
      const status = untrack(() => directoryStore.mcp[name]?.status);
      if (status === undefined) throw new Error(`Unknown MCP server: ${name}`);
      if (status === "connected") await client.mcp.disconnect({ name });
      else if (status === "needs_auth") await client.mcp.auth.authenticate({ name });
      else await client.mcp.connect({ name });
      await queryClient.fetchQuery({ ...queryOptions.mcp(directory), staleTime: 0 });
    },
    async updateConfig(config: ServerGlobalStore["config"]) {
      setStore("reload", "pending");
      try {
        await access.client.global.config.update({ config });
      } finally {
        setStore("reload", undefined);
        refreshQueue.resume();
      }
      await Promise.all([
        bootstrap(),
        queryClient.invalidateQueries({
          predicate: ({ queryKey }) => queryKey[0] === scope && queryKey.at(-1) === "providers",
        }),
      ]);
    },
  };
}

export type SyncRoot = ReturnType<typeof createSyncRoot>;

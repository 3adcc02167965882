import type { QueryClient } from "@tanstack/solid-query";
import {
  createEffect,
  createRoot,
  createSignal,
  getOwner,
  type Owner,
  onCleanup,
  untrack,
} from "solid-js";
import { createStore } from "solid-js/store";
import { pathKey } from "../../foundation/storage/keys";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import type { ProviderList } from "../requests/provider-list";
import type {
  DirectoryHandle,
  DirectoryStore,
  DirectoryWriter,
  ProjectMeta,
  VcsInfo,
} from "../stores/directory-store";
import { noPath } from "../stores/global-store";
import { observeQuery } from "../stores/observe-query";
import { DIR_IDLE_TTL_MS, MAX_DIR_STORES, pickDirectoriesToEvict } from "./eviction";
import type { QueryOptionsApi } from "./queries";

export interface ChildOptions {
  /** Loads a store that is still empty; true when absent. */
  readonly bootstrap?: boolean;
  readonly mcp?: boolean;
}

interface ChildStoresInput {
  readonly owner: Owner;
  readonly scope: string;
  /** A busy folder's store stays, whatever its age. */
  readonly isBusy: (key: string) => boolean;
  readonly onBootstrap: (directory: string) => void;
  readonly onMcp: (directory: string, setStore: DirectoryWriter) => void;
  readonly onDispose: (key: string) => void;
  readonly queryOptions: QueryOptionsApi;
  readonly queryClient: QueryClient;
  /** Serves folders whose own list of providers is empty. */
  readonly provider: () => ProviderList;
}

interface Child {
  readonly handle: DirectoryHandle;
  readonly save: (values: { vcs?: VcsInfo; project?: ProjectMeta; icon?: string }) => void;
  readonly switchMcp: (on: boolean) => void;
  readonly dispose: () => void;
  /** Sessions whose messages screens have loaded, the one used last at the end. */
  readonly opened: Set<string>;
  lastAccess: number;
  pins: number;
  mcp: boolean;
}

/** Keeps one store for each folder that a screen works with, and gives up the ones left behind. */
export function createChildStores(input: ChildStoresInput) {
  const { owner, scope, queryOptions, queryClient } = input;
  const children = new Map<string, Child>();
  const pinnedBy = new WeakMap<Owner, Set<string>>();

  /** A small value of the folder that outlives the run. */
  function remember<Value>(directory: string, name: string) {
    const target = Persist.serverWorkspace(scope, directory, name, [`${name}.v1`]);
    const [state, setState, , ready] = persisted(target, createStore<{ value?: Value }>({}));
    return {
      get: () => state.value,
      set: (value: Value | undefined) => setState({ value } as { value?: Value }),
      ready,
    };
  }

  function create(directory: string): Child {
    return createRoot((dispose) => {
      const vcs = remember<VcsInfo>(directory, "vcs");
      const meta = remember<ProjectMeta>(directory, "project");
      const icon = remember<string>(directory, "icon");
      const [mcpEnabled, switchMcp] = createSignal(false);
      const path = observeQuery(queryClient, () => queryOptions.path(directory));
      const provider = observeQuery(queryClient, () => queryOptions.providers(directory));
      const mcp = observeQuery(queryClient, () => ({
        ...queryOptions.mcp(directory),
        enabled: mcpEnabled(),
      }));
      const lsp = observeQuery(queryClient, () => queryOptions.lsp(directory));

      const [store, setStore]: DirectoryHandle = createStore<DirectoryStore>({
        project: "",
        projectMeta: untrack(meta.get),
        icon: untrack(icon.get),
        get provider_ready() {
          return !provider().isPending;
        },
        get provider() {
          const own = provider().data;
          return own && own.all.size > 0 ? own : input.provider();
        },
        config: {},
        get path() {
          return path().data ?? { ...noPath, directory };
        },
        status: "loading",
        agent: [],
        command: [],
        session: [],
        sessionTotal: 0,
        session_status: {},
        session_working(sessionID): boolean {
          const status = this.session_status[sessionID];
          return status !== undefined && status.type !== "idle";
        },
        session_diff: {},
        todo: {},
        permission: {},
        question: {},
        get mcp_ready() {
          return !mcp().isLoading;
        },
        get mcp() {
          return mcp().data ?? {};
        },
        get lsp_ready() {
          return !lsp().isPending;
        },
        get lsp() {
          return lsp().data ?? [];
        },
        vcs: untrack(vcs.get),
        limit: 5,
        message: {},
        part: {},
        part_text_accum_delta: {},
      });

      // What storage answers late still seeds a store that nothing else has filled.
      const seeded = { meta: untrack(() => store.projectMeta), icon: untrack(() => store.icon) };
      createEffect(() => {
        const loaded = vcs.ready() ? untrack(vcs.get) : undefined;
        if (loaded?.branch && !untrack(() => store.vcs)) setStore("vcs", loaded);
      });
      createEffect(() => {
        if (meta.ready() && untrack(() => store.projectMeta) === seeded.meta) {
          setStore("projectMeta", untrack(meta.get));
        }
      });
      createEffect(() => {
        if (icon.ready() && untrack(() => store.icon) === seeded.icon) {
          setStore("icon", untrack(icon.get));
        }
      });

      return {
        handle: [store, setStore],
        save(values) {
          if (values.vcs) vcs.set(values.vcs);
          if (values.project) meta.set(values.project);
          if ("icon" in values) icon.set(values.icon);
        },
        switchMcp,
        dispose,
        opened: new Set(),
        lastAccess: Date.now(),
        pins: 0,
        mcp: false,
      };
    }, owner);
  }

  function ensure(directory: string): Child {
    const key = pathKey(directory);
    if (!key) console.error("No directory provided");
    const child = children.get(key) ?? untrack(() => create(directory));
    children.set(key, child);
    child.lastAccess = Date.now();
    evict(key);
    return child;
  }

  function disposeDirectory(key: string) {
    const child = children.get(key);
    if (!key || !child || child.pins > 0 || input.isBusy(key)) return;
    children.delete(key);
    child.dispose();
    input.onDispose(key);
  }

  function evict(skip?: string) {
    const keys = [...children.keys()];
    const evicted = pickDirectoriesToEvict({
      stores: keys,
      lastAccess: new Map([...children].map(([key, { lastAccess }]) => [key, lastAccess])),
      pinned: new Set(keys.filter((key) => (children.get(key)?.pins ?? 0) > 0)),
      max: MAX_DIR_STORES,
      ttl: DIR_IDLE_TTL_MS,
      now: Date.now(),
    });
    for (const key of evicted) if (key !== skip) disposeDirectory(key);
  }

  /** Holds a folder's store; the answer lets it go again. */
  function pin(directory: string): () => void {
    const child = ensure(directory);
    child.pins++;
    let held = true;
    return () => {
      if (!held) return;
      held = false;
      child.pins--;
      if (child.pins === 0) evict();
    };
  }

  /** A screen holds a store once, for as long as it is shown. */
  function pinForCaller(directory: string) {
    const caller = getOwner();
    if (!caller || caller === owner) return;
    const key = pathKey(directory);
    const pinned = pinnedBy.get(caller) ?? new Set();
    pinnedBy.set(caller, pinned);
    if (pinned.has(key)) return;
    pinned.add(key);
    const release = pin(directory);
    onCleanup(() => {
      pinned.delete(key);
      release();
    });
  }

  function enableMcp(directory: string, child: Child) {
    if (child.mcp) return;
    child.mcp = true;
    child.switchMcp(true);
    const [store, setStore] = child.handle;
    if (untrack(() => store.status) !== "loading") input.onMcp(directory, setStore);
  }

  function peek(directory: string, { bootstrap = true, mcp }: ChildOptions = {}): DirectoryHandle {
    const child = ensure(directory);
    if (mcp) enableMcp(directory, child);
    const loading = untrack(() => child.handle[0].status) === "loading";
    if (bootstrap && loading) input.onBootstrap(directory);
    return child.handle;
  }

  return {
    peek,
    child(directory: string, options?: ChildOptions): DirectoryHandle {
      pinForCaller(directory);
      return peek(directory, options);
    },
    pin,
    /** The store of a folder that has one; it counts as used. */
    existing(directory: string): DirectoryHandle | undefined {
      const child = children.get(pathKey(directory));
      if (child) child.lastAccess = Date.now();
      return child?.handle;
    },
    opened: (directory: string) => children.get(pathKey(directory))?.opened ?? new Set<string>(),
    directories: () => [...children.keys()],
    saveVcs: (directory: string, vcs: VcsInfo) => children.get(pathKey(directory))?.save({ vcs }),
    projectMeta(directory: string, patch: ProjectMeta) {
      const child = ensure(directory);
      const [store, setStore] = child.handle;
      const previous = untrack(() => store.projectMeta) ?? {};
      const project: ProjectMeta = {
        ...previous,
        ...patch,
        ...((previous.icon || patch.icon) && { icon: { ...previous.icon, ...patch.icon } }),
        ...((previous.commands || patch.commands) && {
          commands: { ...previous.commands, ...patch.commands },
        }),
      };
      child.save({ project });
      setStore("projectMeta", project);
    },
    projectIcon(directory: string, icon: string | undefined) {
      const child = ensure(directory);
      const [store, setStore] = child.handle;
      if (untrack(() => store.icon) === icon) return;
      child.save({ icon });
      setStore("icon", icon);
    },
    mcp: (directory: string) => children.get(pathKey(directory))?.mcp ?? false,
    disableMcp(directory: string) {
      const child = children.get(pathKey(directory));
      if (!child?.mcp) return;
      child.mcp = false;
      child.switchMcp(false);
    },
    /** At the end of the root, whatever still loads. */
    disposeAll() {
      for (const { dispose } of children.values()) dispose();
      children.clear();
    },
  };
}

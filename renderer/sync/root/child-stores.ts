/*
 * Hands out one store per folder, keyed by pathKey so that different spellings of a path meet in
 * the same one. Every way of getting a store that may create it goes through `ensure`, which also
 * stamps its use and evicts others. A screen's reactive owner pins its folder through `child`, and
 * the pin falls with the owner's cleanup. Unpinned stores go when they are idle too long or too
 * many, but there is no timer: eviction runs on the next `ensure` or when a last pin is released.
 */
import { createRoot, getOwner, type Owner, onCleanup, untrack } from "solid-js";
import { pathKey } from "../../foundation/storage/keys";
import type {
  DirectoryHandle,
  DirectoryWriter,
  ProjectMeta,
  VcsInfo,
} from "../stores/directory-store";
import { DIR_IDLE_TTL_MS, MAX_DIR_STORES, pickDirectoriesToEvict } from "./eviction";
import { createFolderStore, type FolderStore, type FolderStoreInput } from "./folder-store";

export interface ChildOptions {
  /** Loads a store that is still empty; true when absent. */
  readonly bootstrap?: boolean;
  readonly mcp?: boolean;
}

interface ChildStoresInput extends FolderStoreInput {
  readonly owner: Owner;
  /** A busy folder's store stays, whatever its age. */
  readonly isBusy: (key: string) => boolean;
  readonly onBootstrap: (directory: string) => void;
  readonly onMcp: (directory: string, setStore: DirectoryWriter) => void;
  readonly onDispose: (key: string) => void;
}

interface Child extends FolderStore {
  readonly dispose: () => void;
  /** Sessions whose messages screens have loaded, the one used last at the end. */
  readonly opened: Set<string>;
  lastAccess: number;
  /**
   * Counts the holders that have not let go; above zero, neither eviction nor disposeDirectory
   * takes the store.
   */
  pins: number;
  mcp: boolean;
}

/** Keeps one store for each folder that a screen works with, and gives up the ones left behind. */
export function createChildStores(input: ChildStoresInput) {
  const { owner } = input;
  const children = new Map<string, Child>();
  // Folders already pinned by each owner. Being weak, the map does not keep an ended owner in
  // memory.
  const pinnedBy = new WeakMap<Owner, Set<string>>();

  function create(directory: string): Child {
    // A root of its own lets the store outlive the screen that first asked for it, while it still
    // sees the contexts of `owner`. It does not end with that owner by itself: disposeDirectory or
    // disposeAll must do it.
    return createRoot(
      (dispose) => ({
        ...createFolderStore(directory, input),
        dispose,
        opened: new Set(),
        lastAccess: Date.now(),
        pins: 0,
        mcp: false,
      }),
      owner,
    );
  }

  function ensure(directory: string): Child {
    const key = pathKey(directory);
    if (!key) console.error("No directory provided");
    // Untracked, so that a computation asking for a store does not come to depend on signals read
    // while creating it.
    const child = children.get(key) ?? untrack(() => create(directory));
    children.set(key, child);
    child.lastAccess = Date.now();
    // The folder just asked for is skipped: its caller is about to use it, even when all others
    // are pinned and the count is above the limit.
    evict(key);
    return child;
  }

  function disposeDirectory(key: string) {
    const child = children.get(key);
    // A busy folder may have been picked, as the choice knows only pins and ages. It stays, and a
    // later eviction can pick it again.
    if (!key || !child || child.pins > 0 || input.isBusy(key)) return;
    // Taken out of the map first, so onDispose already finds the folder without a store.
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
    // Makes a second release do nothing; otherwise it would take away the pin of another holder.
    let held = true;
    return () => {
      if (!held) return;
      held = false;
      child.pins--;
      // Releasing does not count as use. A store last used 25 minutes ago goes right here, since
      // the limit is 20.
      if (child.pins === 0) evict();
    };
  }

  /** A screen holds a store once, for as long as it is shown. */
  function pinForCaller(directory: string) {
    const caller = getOwner();
    // Without an owner there is no cleanup to release the pin, and the owner of all stores would
    // hold it to the very end.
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
    // A store still loading is left to its bootstrap; only one already past that needs the extra
    // call.
    if (untrack(() => store.status) !== "loading") input.onMcp(directory, setStore);
  }

  function peek(directory: string, { bootstrap = true, mcp }: ChildOptions = {}): DirectoryHandle {
    const child = ensure(directory);
    // Comes before the bootstrap, so that `mcp` already answers true when onBootstrap runs.
    if (mcp) enableMcp(directory, child);
    const loading = untrack(() => child.handle[0].status) === "loading";
    if (bootstrap && loading) {
      // Switches on the queries for path and providers. With bootstrap false they stay off, and
      // listing a folder costs no request.
      child.use();
      input.onBootstrap(directory);
    }
    return child.handle;
  }

  return {
    peek,
    child(directory: string, options?: ChildOptions): DirectoryHandle {
      // Pinned first, so no eviction can take the store between here and the end of the screen.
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
    // For a folder without a store this is a new empty set, and what is added to it is kept
    // nowhere.
    opened: (directory: string) => children.get(pathKey(directory))?.opened ?? new Set<string>(),
    directories: () => [...children.keys()],
    saveVcs: (directory: string, vcs: VcsInfo) => children.get(pathKey(directory))?.save({ vcs }),
    // Icon and commands are merged field by field, everything else is replaced. An icon with an
    // override, patched with the color red, ends up with both.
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
      // Pins and busy folders do not matter here, and onDispose is not called.
      for (const { dispose } of children.values()) dispose();
      children.clear();
    },
  };
}

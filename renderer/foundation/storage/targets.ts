/*
 * Computes names and touches no storage: a store name and a key for each value, with the older
 * places to look in. The workspace, session and scoped builders of `Persist` all end in
 * `workspaceTarget`, and their local forms call the server forms with `ServerScope.local`. A local
 * scope keeps its legacy places; any other scope goes into the store name or the key and has none.
 * A change to a name computed here makes stored values unreachable under the new one.
 */
import { isDrive, pathKey, ScopedKey, ServerScope } from "./keys";

/** Where a value lives, and where older releases kept it. */
export interface PersistTarget {
  readonly storage?: string;
  readonly key: string;
  /** Older keys, all in the legacy store. */
  readonly legacy?: readonly string[];
  /** Older stores that held the same key. */
  readonly legacyStorageNames?: readonly string[];
  /**
   * The builders of `Persist` leave this and `isLive` unset.
   */
  readonly migrate?: (value: unknown) => unknown;
  /** What one window changes of it counts at once in all that are open. */
  readonly isLive?: boolean;
}

export const LEGACY_STORAGE = "default.dat";
export const GLOBAL_STORAGE = "ferrolin.global.dat";

const DRAFT_PERSISTED_KEYS = ["prompt", "comments", "model-selection", "file-view", "layout"];

/** Everything that a closed draft leaves behind. */
export function draftPersistedKeys(): readonly string[] {
  return DRAFT_PERSISTED_KEYS;
}

/** 32-bit FNV-1a over UTF-16 units: store names on users' disks depend on exactly this. */
export function checksum(text: string): string | undefined {
  // `storeName` writes "0" for this case.
  if (text === "") return undefined;
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) {
    // `Math.imul` keeps the low 32 bits exactly; a plain product could pass 2^53 and lose them.
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  }
  // `>>> 0` makes the hash unsigned, so that no minus sign gets into the name.
  return (hash >>> 0).toString(36);
}

/**
 * The head is for people to read and the checksum tells apart texts that begin alike:
 * `C:\Users\Ana\books` gives the head `C--Users-Ana`, as does any other folder of that user. The
 * checksum is taken over the whole text, before characters are replaced.
 */
function storeName(family: "workspace" | "draft", text: string): string {
  const head = text.slice(0, 12).replace(/[^A-Za-z0-9._-]/g, "-") || family;
  return `ferrolin.${family}.${head}.${checksum(text) ?? "0"}.dat`;
}

const workspaceStorage = (text: string) => storeName("workspace", text);
export const draftStorage = (draftID: string) => storeName("draft", draftID);

/** Stores that older releases named after the folder as it was written. */
export function legacyWorkspaceStorage(dir: string): string[] | undefined {
  const key = pathKey(dir);
  const current = workspaceStorage(key);
  const names = new Set([workspaceStorage(dir)]);
  // A drive path given with forward slashes may have been stored under its backslash spelling, so
  // that name is added too. The set drops it if `dir` was already written so.
  if (isDrive(key.slice(0, 2)) && key[2] === "/") {
    names.add(workspaceStorage(key.replaceAll("/", "\\")));
  }
  // The current store is not an older one: a path that equals its own key, such as
  // `/home/ana/books`, ends with an empty set and so `undefined`.
  names.delete(current);
  return names.size > 0 ? [...names] : undefined;
}

function workspaceTarget(
  scope: string,
  dir: string,
  key: string,
  legacy?: readonly string[],
): PersistTarget {
  // `legacy` is dropped here: the older places held local values, which must not turn up as those
  // of a remote server.
  if (scope !== ServerScope.local) {
    return { storage: workspaceStorage(ScopedKey.from(scope, pathKey(dir))), key };
  }
  return {
    storage: workspaceStorage(pathKey(dir)),
    key,
    legacy,
    legacyStorageNames: legacyWorkspaceStorage(dir),
  };
}

type Legacy = readonly string[] | undefined;

export const Persist = {
  global: (key: string, legacy?: Legacy): PersistTarget => ({
    storage: GLOBAL_STORAGE,
    key,
    legacy,
  }),
  // Remote servers share the one global store with the local values, so the scope has to go into
  // the key.
  serverGlobal: (scope: string, key: string, legacy?: Legacy): PersistTarget =>
    scope === ServerScope.local
      ? Persist.global(key, legacy)
      : { storage: GLOBAL_STORAGE, key: ScopedKey.from(scope, key) },
  draft: (draftID: string, key: string, legacy?: Legacy): PersistTarget => ({
    storage: draftStorage(draftID),
    key: `draft:${key}`,
    legacy,
  }),
  workspace: (dir: string, key: string, legacy?: Legacy) =>
    Persist.serverWorkspace(ServerScope.local, dir, key, legacy),
  serverWorkspace: (scope: string, dir: string, key: string, legacy?: Legacy) =>
    workspaceTarget(scope, dir, `workspace:${key}`, legacy),
  session: (dir: string, session: string, key: string, legacy?: Legacy) =>
    Persist.serverSession(ServerScope.local, dir, session, key, legacy),
  // The session is part of the key, not of the store name: all sessions of a folder share one
  // store with its workspace values, and the prefixes `session:` and `workspace:` keep them apart.
  serverSession: (scope: string, dir: string, session: string, key: string, legacy?: Legacy) =>
    workspaceTarget(scope, dir, `session:${session}:${key}`, legacy),
  scoped: (dir: string, session: string | undefined, key: string, legacy?: Legacy) =>
    Persist.serverScoped(ServerScope.local, dir, session, key, legacy),
  // An empty session counts as none and gives the workspace target.
  serverScoped: (
    scope: string,
    dir: string,
    session: string | undefined,
    key: string,
    legacy?: Legacy,
  ) =>
    session
      ? Persist.serverSession(scope, dir, session, key, legacy)
      : Persist.serverWorkspace(scope, dir, key, legacy),
};

import { type Accessor, batch, createSignal } from "solid-js";
import { reconcile, type SetStoreFunction, type Store, unwrap } from "solid-js/store";
import { usePlatform } from "../platform/context";
import type { Platform } from "../platform/platform";
import { localStorageDirect, localStorageWithPrefix, type StorageAdapter } from "./local-storage";
import { readStored } from "./stored-value";
import { LEGACY_STORAGE, type PersistTarget } from "./targets";

export type Ready = Accessor<boolean> & { readonly promise: Promise<unknown> | undefined };

type Persisted<T> = [
  state: Store<T>,
  set: SetStoreFunction<T>,
  initial: string | null | Promise<string | null>,
  ready: Ready,
];

type StoragePlatform = Pick<Platform, "platform" | "storage">;

function openStorage(platform: StoragePlatform, name: string | undefined): StorageAdapter {
  if (platform.platform === "desktop" && platform.storage) return platform.storage(name);
  return name === undefined ? localStorageDirect() : localStorageWithPrefix(name);
}

/** Older single keys stand bare in local storage, and in the default store on the desktop. */
function openLegacyStorage(platform: StoragePlatform): StorageAdapter {
  const desktop = platform.platform === "desktop" && platform.storage;
  return desktop ? desktop(LEGACY_STORAGE) : localStorageDirect();
}

const copyOf = (state: object): unknown => JSON.parse(JSON.stringify(unwrap(state)));

/** Binds a store to its place on disk: read once, then written on every change. */
export function persisted<T extends object>(
  targetOrKey: string | PersistTarget,
  [state, setState]: [Store<T>, SetStoreFunction<T>],
): Persisted<T> {
  const platform = usePlatform();
  const target = typeof targetOrKey === "string" ? { key: targetOrKey } : targetOrKey;
  const defaults = copyOf(state);
  const current = openStorage(platform, target.storage);

  const [ready, setReady] = createSignal(false);
  const early: unknown[][] = [];

  const write = () => void current.setItem(target.key, JSON.stringify(unwrap(state)));
  const apply = setState as unknown as (...change: unknown[]) => void;
  const set = (...change: unknown[]) => {
    apply(...change);
    if (ready()) write();
    else early.push(change);
  };

  const finish = (text: string | null) => {
    batch(() => {
      if (text !== null) {
        // Early changes put objects of their own into the store: what was read must not alter them.
        if (early.length > 0) apply(copyOf(state));
        apply(reconcile(JSON.parse(text)));
        for (const change of early) apply(...change);
      }
      setReady(true);
    });
    if (early.length > 0) write();
  };

  const initial = readStored(target, defaults, {
    current,
    legacy: openLegacyStorage(platform),
    legacyStores: (target.legacyStorageNames ?? []).map((name) => openStorage(platform, name)),
  });
  const pending = initial instanceof Promise ? initial : undefined;
  if (initial instanceof Promise) initial.then(finish, () => finish(null));
  else finish(initial);

  const readiness = Object.defineProperty(() => ready(), "promise", { value: pending }) as Ready;
  return [state, set as unknown as SetStoreFunction<T>, initial, readiness];
}

/** Forgets a value wherever its target may still find it. */
export function removePersisted(target: PersistTarget, platform: StoragePlatform): void {
  for (const name of [target.storage, ...(target.legacyStorageNames ?? [])]) {
    void openStorage(platform, name).removeItem(target.key);
  }
}

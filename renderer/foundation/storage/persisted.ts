import { type Accessor, batch, createSignal, onCleanup } from "solid-js";
import { reconcile, type SetStoreFunction, type Store, unwrap } from "solid-js/store";
import { applyChange, changesBetween, type StoredChange } from "../../../bridge/stored-changes";
import { usePlatform } from "../platform/context";
import type { Platform } from "../platform/platform";
import { copyOf, createChangeWriter, sendWaiting } from "./change-writer";
import { localStorageDirect, localStorageWithPrefix, type StorageAdapter } from "./local-storage";
import { readStored } from "./stored-value";
import { LEGACY_STORAGE, type PersistTarget } from "./targets";

type Ready = Accessor<boolean> & { readonly promise: Promise<unknown> | undefined };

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

/** Reads what a target holds, with all that this window has changed of it. */
function readTarget(target: PersistTarget, defaults: unknown, platform: StoragePlatform) {
  sendWaiting();
  return readStored(target, defaults, {
    current: openStorage(platform, target.storage),
    legacy: openLegacyStorage(platform),
    legacyStores: (target.legacyStorageNames ?? []).map((name) => openStorage(platform, name)),
  });
}

/** What all windows have stored until now. */
export async function readPersisted<T extends object>(
  target: PersistTarget,
  defaults: T,
  platform: StoragePlatform,
): Promise<T> {
  const text = await readTarget(target, defaults, platform);
  return text === null ? defaults : JSON.parse(text);
}

/** Hears what other windows change of a value, and tells them what this one does. */
function joinWindows(key: string, hear: (changes: readonly StoredChange[]) => void) {
  const channel = new BroadcastChannel(`stored ${key}`);
  channel.onmessage = ({ data }: MessageEvent<readonly StoredChange[]>) => hear(data);
  onCleanup(() => channel.close());
  return (changes: readonly StoredChange[]) => channel.postMessage(changes);
}

/** Binds a store to its place on disk: read once, then each change is written over what is there. */
export function persisted<T extends object>(
  targetOrKey: string | PersistTarget,
  [state, setState]: [Store<T>, SetStoreFunction<T>],
): Persisted<T> {
  const platform = usePlatform();
  const target = typeof targetOrKey === "string" ? { key: targetOrKey } : targetOrKey;
  const defaults = copyOf(unwrap(state));
  const storage = openStorage(platform, target.storage);
  const writer = createChangeWriter(storage, target.key, unwrap(state));

  const [ready, setReady] = createSignal(false);
  const early: unknown[][] = [];

  const apply = setState as unknown as (...change: unknown[]) => void;
  const present = () => copyOf(unwrap(state));
  const tellOthers =
    target.isLive &&
    joinWindows(target.key, (changes) => {
      apply(reconcile(changes.reduce(applyChange, present())));
      if (ready()) writer.write();
    });
  const set = (...change: unknown[]) => {
    const before = tellOthers && present();
    apply(...change);
    if (tellOthers) tellOthers(changesBetween(before, present()));
    if (ready()) writer.write();
    else early.push(change);
  };

  const finish = (text: string | null) => {
    batch(() => {
      if (text !== null) {
        // Early changes put objects of their own into the store: what was read must not alter them.
        if (early.length > 0) apply(copyOf(unwrap(state)));
        apply(reconcile(JSON.parse(text)));
        writer.settle();
        for (const change of early) apply(...change);
      }
      setReady(true);
    });
    if (early.length > 0) writer.write();
  };

  const initial = readTarget(target, defaults, platform);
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

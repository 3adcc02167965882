/*
 * Wraps the bridge's stores as storage objects, made on first use and shared by name, so asking
 * twice for a store gives the same object.
 */
import type { StoreApi } from "../../../bridge/api";
import type { NamedStorage } from "./platform";

const DEFAULT_STORAGE = "default.dat";

/** One storage object for each store, for the life of the page. */
export function createNamedStorages(api: StoreApi) {
  const storages = new Map<string, NamedStorage>();

  const open = (store: string): NamedStorage => ({
    // A failed read looks like a missing key, while failed writes reach the caller.
    getItem: (key) => api.storeGet(store, key).catch(() => null),
    setItem: (key, value) => api.storeSet(store, key, value),
    async changeItem(key, changes, whole) {
      // `whole` is called only if the changes were not taken.
      if (!(await api.storeChange(store, key, changes))) await api.storeSet(store, key, whole());
    },
    removeItem: (key) => api.storeDelete(store, key),
    clear: () => api.storeClear(store),
    key: async (index) => (await api.storeKeys(store))[index],
    getLength: () => api.storeLength(store),
    get length() {
      return api.storeLength(store);
    },
  });

  return (name = DEFAULT_STORAGE): NamedStorage => {
    const storage = storages.get(name) ?? open(name);
    storages.set(name, storage);
    return storage;
  };
}

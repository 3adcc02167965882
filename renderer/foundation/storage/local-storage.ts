import { changedText, type StoredChange } from "../../../bridge/stored-changes";

/** Texts by key; the desktop's stores answer later, the page's own storage at once. */
export interface StorageAdapter {
  getItem(key: string): string | null | Promise<string | null>;
  setItem(key: string, value: string): unknown;
  /** Stores the changes, or the whole text where there is nothing to change. */
  changeItem(key: string, changes: readonly StoredChange[], whole: () => string): unknown;
  removeItem(key: string): unknown;
}

interface SyncStorageAdapter extends StorageAdapter {
  getItem(key: string): string | null;
  setItem(key: string, value: string): void;
  removeItem(key: string): void;
}

const LOCAL_PREFIX = "ferrolin.";
const CACHE_MAX_ENTRIES = 500;
const CACHE_MAX_BYTES = 8 * 1024 * 1024;

/** Texts read or written, least recently used first: they answer when local storage no longer does. */
const cache = new Map<string, { value: string; bytes: number }>();
let cachedBytes = 0;

function cacheDelete(name: string) {
  cachedBytes -= cache.get(name)?.bytes ?? 0;
  cache.delete(name);
}

function cacheSet(name: string, value: string) {
  cacheDelete(name);
  const bytes = value.length * 2;
  if (bytes > CACHE_MAX_BYTES) return;
  cache.set(name, { value, bytes });
  cachedBytes += bytes;
  for (const oldest of cache.keys()) {
    if (cache.size <= CACHE_MAX_ENTRIES && cachedBytes <= CACHE_MAX_BYTES) break;
    cacheDelete(oldest);
  }
}

function cacheGet(name: string): string | null {
  const entry = cache.get(name);
  if (!entry) return null;
  cache.delete(name);
  cache.set(name, entry);
  return entry.value;
}

const quotaNames = ["QuotaExceededError", "NS_ERROR_DOM_QUOTA_REACHED", "QUOTA_EXCEEDED_ERR"];
const quotaCodes = [22, 1014];

/** Browsers disagree on how a full storage reports itself. */
function isQuotaError(error: unknown): boolean {
  if (typeof error !== "object" || error === null) return false;
  const { name, code, message } = error as Record<"name" | "code" | "message", unknown>;
  if (quotaNames.includes(String(name)) || quotaCodes.includes(Number(code))) return true;
  if (error instanceof DOMException) return false;
  return [name, message].some((text) => typeof text === "string" && /quota/i.test(text));
}

/** Whether the text was stored; only errors other than a full storage are thrown. */
function store(storage: Storage, name: string, value: string): boolean {
  try {
    storage.setItem(name, value);
  } catch (error) {
    if (isQuotaError(error)) return false;
    throw error;
  }
  cacheSet(name, value);
  return true;
}

/** Gives up other stored values, the largest first, until this one fits. */
function evict(storage: Storage, keep: string, value: string): boolean {
  const others = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "")
    .filter((name) => name.startsWith(LOCAL_PREFIX) && name !== keep)
    .map((name) => ({ name, size: storage.getItem(name)?.length ?? 0 }))
    .sort((a, b) => b.size - a.size);
  return others.some(({ name }) => {
    storage.removeItem(name);
    cacheDelete(name);
    return store(storage, keep, value);
  });
}

function write(storage: Storage, name: string, value: string): boolean {
  if (store(storage, name, value)) return true;
  storage.removeItem(name);
  cacheDelete(name);
  return store(storage, name, value) || evict(storage, name, value);
}

/** Scopes in which local storage failed: they live in memory until the page ends. */
const failedScopes = new Set<string>();

function createAdapter(scope: string, itemName: (key: string) => string): SyncStorageAdapter {
  const attempt = <T>(use: (storage: Storage) => T): T | undefined => {
    if (failedScopes.has(scope)) return undefined;
    try {
      return use(localStorage);
    } catch {
      failedScopes.add(scope);
      return undefined;
    }
  };
  function getItem(key: string): string | null {
    const name = itemName(key);
    const stored = attempt((storage) => storage.getItem(name));
    if (typeof stored !== "string") return cacheGet(name);
    cacheSet(name, stored);
    return stored;
  }
  function setItem(key: string, value: string) {
    if (attempt((storage) => write(storage, itemName(key), value)) === false) {
      failedScopes.add(scope);
    }
  }
  return {
    getItem,
    setItem,
    changeItem: (key, changes, whole) =>
      setItem(key, changedText(getItem(key), changes) ?? whole()),
    removeItem(key) {
      cacheDelete(itemName(key));
      attempt((storage) => storage.removeItem(itemName(key)));
    },
  };
}

export const localStorageWithPrefix = (prefix: string) =>
  createAdapter(`prefix:${prefix}`, (key) => `${prefix}:${key}`);

export const localStorageDirect = () => createAdapter("direct", (key) => key);

import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** Settings that survive a restart: one JSON file for each store, named as the store. */
export interface SettingsStore {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
  delete(key: string): void;
  clear(): void;
  keys(): string[];
}

export interface SettingsStores {
  /** The same store for the same name; the default store holds the main process's own settings. */
  open(name?: string): SettingsStore;
}

const defaultStore = "ferrolin.settings";

export function settingsStores(folder: string): SettingsStores {
  const stores = new Map<string, SettingsStore>();
  return {
    open(name = defaultStore) {
      const store = stores.get(name) ?? openStore(folder, name);
      stores.set(name, store);
      return store;
    },
  };
}

function openStore(folder: string, name: string): SettingsStore {
  // Pages name their stores: a name must not lead out of the folder.
  if (name === "" || name === "." || name === ".." || /[/\\\0]/.test(name)) {
    throw new Error(`Invalid settings store name: ${name}`);
  }
  const path = join(folder, name);
  let values = readValues(path);

  const replace = (next: Map<string, unknown>) => {
    mkdirSync(folder, { recursive: true });
    // A write cut short must not cost the settings that were there. Of a new file systems may keep the
    // name alone when the power goes.
    const draft = `${path}.tmp`;
    const text = JSON.stringify(Object.fromEntries(next), null, "\t");
    writeFileSync(draft, text, { mode: 0o600, flush: !existsSync(path) });
    renameWhenFree(draft, path);
    values = next;
  };

  return {
    get: (key) => values.get(key),
    set: (key, value) => replace(new Map(values).set(key, value)),
    delete(key) {
      if (!values.has(key)) return;
      const next = new Map(values);
      next.delete(key);
      replace(next);
    },
    clear: () => replace(new Map()),
    keys: () => [...values.keys()],
  };
}

/** Virus scanners hold a new file for a moment, and on Windows it keeps its name until then. */
function renameWhenFree(from: string, to: string, attempts = 10): void {
  try {
    renameSync(from, to);
  } catch (error) {
    const { code = "" } = error as NodeJS.ErrnoException;
    if (attempts === 0 || !["EACCES", "EBUSY", "EPERM"].includes(code)) throw error;
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20);
    renameWhenFree(from, to, attempts - 1);
  }
}

function readValues(path: string): Map<string, unknown> {
  try {
    return new Map(Object.entries(JSON.parse(readFileSync(path, "utf8"))));
  } catch (error) {
    const isUnreadable = error instanceof Error && "code" in error;
    if (isUnreadable && error.code !== "ENOENT") throw error;
    // A power cut may damage a file. Its settings must not keep the application closed for ever.
    if (!isUnreadable) renameSync(path, `${path}.damaged`);
    return new Map();
  }
}

/*
 * Cleans the settings folder once, guarded by a marker in the default store. Listed keys leave the
 * global store first, then matching workspace files leave the folder, and the log names what was
 * really removed.
 */
import { existsSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { log } from "../logs/logger";
import type { SettingsStores } from "./stores";

const marker = "tolvoStoreSanitizedV1";

const inheritedKeys = [
  "globalSync.project",
  "server",
  "layout",
  "layout.page",
  "notification",
  "prompt-history",
];

/** Removes, once for each per-user folder, the page state that an earlier application left in it. */
export function sanitizeInheritedStore(stores: SettingsStores, userData: string): void {
  const settings = stores.open();
  if (settings.get(marker) === true) return;

  const global = stores.open("ferrolin.global.dat");
  // Filtering by the keys present avoids needless work and keeps absent keys out of the log.
  const kept = new Set(global.keys());
  const deletedKeys = inheritedKeys.filter((key) => kept.has(key));
  for (const key of deletedKeys) global.delete(key);

  const deletedWorkspaceFiles: string[] = [];
  // The folder may not exist yet, and readdirSync would throw then.
  for (const name of existsSync(userData) ? readdirSync(userData) : []) {
    if (!name.startsWith("ferrolin.workspace.") || !name.endsWith(".dat")) continue;
    try {
      rmSync(join(userData, name));
      deletedWorkspaceFiles.push(name);
    } catch (error) {
      log.warn("tolvo store cleanup: failed to delete workspace store", { name, error });
    }
  }

  log.info("tolvo store cleanup: complete", { deletedKeys, deletedWorkspaceFiles });
  // Set last: if a step above throws, the next start runs the whole cleanup again.
  settings.set(marker, true);
}

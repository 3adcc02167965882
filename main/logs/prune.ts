import { readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";

const week = 7 * 24 * 60 * 60 * 1000;

/** Deletes the runs older than a week; what cannot be examined or deleted stays. */
export function pruneOldLogs(root: string): void {
  for (const name of readdirSync(root)) {
    const path = join(root, name);
    try {
      if (Date.now() - statSync(path).mtimeMs > week)
        rmSync(path, { recursive: true, force: true });
    } catch {}
  }
}

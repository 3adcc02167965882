import { statSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { basename, join, sep } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { EventType } from "@parcel/watcher";

type End = () => Promise<void>;
type Tell = (path: string, event: EventType) => void;

const unfollowed = [".git", ".trash", "node_modules"];
const ignore = [...unfollowed.map((name) => `**/${name}/**`), "**/.*.tmp"];

/** A folder may be deleted and made anew: another one under the same name. */
export function identityOf(folder: string): string | undefined {
  const found = statSync(folder, { throwIfNoEntry: false });
  return found && `${found.ino} ${found.birthtimeMs}`;
}

/**
 * Tells what changes in a folder and below. The library sees a new folder only after it was made: of
 * `pieces/2026/11`, made at once, it follows the first. What it missed is told and followed here.
 */
export async function followFolder(folder: string, tell: Tell): Promise<End> {
  const { subscribe } = await import("@parcel/watcher");
  const identity = identityOf(folder);
  const missed = new Map<string, Promise<End>>();
  let tellDeletion = () => {};
  const deletion = new Promise<void>((resolve) => {
    tellDeletion = resolve;
  });

  async function leave(path: string): Promise<void> {
    const gone = [...missed].filter(([inner]) => inner === path || inner.startsWith(path + sep));
    for (const [inner] of gone) missed.delete(inner);
    await Promise.all(gone.map(async ([, end]) => (await end)()));
  }
  async function lookInto(made: string, told: ReadonlySet<string>): Promise<void> {
    // A file, or gone again.
    const entries = await readdir(made, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      const path = join(made, entry.name);
      if (told.has(path) || unfollowed.includes(entry.name)) continue;
      tell(path, "create");
      if (!entry.isDirectory()) continue;
      void leave(path);
      const end = followFolder(path, tell).catch(() => async () => {});
      missed.set(path, end);
      await end;
      const below = await readdir(path, { recursive: true }).catch(() => []);
      for (const name of below) tell(join(path, name), "create");
    }
  }

  const subscription = await subscribe(
    folder,
    (_error, changes) => {
      const told = new Set(changes?.map(({ path }) => path));
      for (const { path, type } of changes ?? []) {
        tell(path, type);
        if (type === "delete") void leave(path);
        if (type === "delete" && path === folder) tellDeletion();
        if (type === "create" && !unfollowed.includes(basename(path))) void lookInto(path, told);
      }
    },
    { ignore },
  );
  return async () => {
    await leave(folder);
    // The library ends all watches of a name with its folder: the next one, too, if it began before that.
    if (identityOf(folder) !== identity) {
      await Promise.race([deletion, wait(1000, undefined, { ref: false })]);
    }
    await subscription.unsubscribe();
  };
}

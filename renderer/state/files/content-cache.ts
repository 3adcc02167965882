import type { FileContents } from "../../../platform/agent-server/client";

const MAX_FILE_CONTENT_ENTRIES = 40;
const MAX_FILE_CONTENT_BYTES = 20 * 1024 * 1024;

const approximateBytes = ({ content }: FileContents) => content.length * 2;

/** Says which contents the page can no longer afford, the ones read longest ago first. */
export function createContentCache(evict: (path: string) => void) {
  const sizes = new Map<string, number>();
  let total = 0;

  function remove(path: string) {
    total -= sizes.get(path) ?? 0;
    sizes.delete(path);
  }
  /** Makes a path the latest one. */
  function touch(path: string, contents: FileContents) {
    const bytes = approximateBytes(contents);
    remove(path);
    sizes.set(path, bytes);
    total += bytes;
  }

  function drop(path: string) {
    remove(path);
    evict(path);
  }

  return {
    touch,
    drop,
    /** The one just added stays, whatever its size. */
    add(path: string, contents: FileContents) {
      touch(path, contents);
      for (const oldest of sizes.keys()) {
        const fits = sizes.size <= MAX_FILE_CONTENT_ENTRIES && total <= MAX_FILE_CONTENT_BYTES;
        if (fits || oldest === path) break;
        drop(oldest);
      }
    },
  };
}

/*
 * Keeps folders under a key until a timer starts the drain, which loads them in batches until none
 * is left or paused() turns true. What is pushed during a pause stays in the map, and resume or a
 * later push sets the timer for it.
 */
import { pause } from "../../foundation/pause";

const DIRECTORIES_AT_ONCE = 2;

/** Loads folders again a few at a time, and none while the configuration changes. */
export function createRefreshQueue(options: {
  paused: () => boolean;
  key?: (directory: string) => string;
  bootstrapInstance: (directory: string) => Promise<void>;
}) {
  const { paused, key = (directory) => directory, bootstrapInstance } = options;
  const waiting = new Map<string, string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let draining = false;

  function schedule() {
    timer ??= setTimeout(() => {
      timer = undefined;
      void drain();
    });
  }

  async function drain() {
    if (draining) return;
    draining = true;
    while (!paused() && waiting.size > 0) {
      const next = [...waiting].slice(0, DIRECTORIES_AT_ONCE);
      // Taken out before its load starts, so a folder pushed again meanwhile gets another load.
      for (const [directoryKey] of next) waiting.delete(directoryKey);
      // A rejected load must not end the loop: draining would stay true and later drains would
      // return at once.
      await Promise.allSettled(next.map(([, directory]) => bootstrapInstance(directory)));
      await pause();
    }
    draining = false;
  }

  return {
    push(directory: string) {
      if (!directory) return;
      waiting.set(key(directory), directory);
      if (!paused()) schedule();
    },
    clear: (directory: string) => void waiting.delete(key(directory)),
    /** Goes on with what came during a pause. */
    resume: schedule,
    dispose() {
      clearTimeout(timer);
      waiting.clear();
    },
  };
}

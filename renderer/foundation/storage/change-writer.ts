import { changesBetween } from "../../../bridge/stored-changes";
import { atPageEnd } from "../page-end";
import { pause } from "../pause";
import { isRecord } from "../values";
import type { StorageAdapter } from "./local-storage";

/** In milliseconds: a write during which the computer slept seems to have taken hours. */
const LONGEST_REST = 10_000;

/** Long texts, such as pictures, are shared by all copies. */
export function copyOf(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copyOf);
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([field, each]) => [field, copyOf(each)]));
}

/** What changed during a write goes together with the next one. */
const waiting = new Set<() => void>();

/** Has it all sent now: the page ends, or is about to read a value again. */
export function sendWaiting() {
  for (const send of waiting) send();
}
atPageEnd(sendWaiting);

/** Stores what this window changed of a value; what other windows changed of it meanwhile stays. */
export function createChangeWriter(storage: StorageAdapter, key: string, value: object) {
  /** The value as this window has read it or sent it off last. */
  let known = { value: copyOf(value), sends: 0 };
  let writing = false;

  async function send() {
    waiting.delete(send);
    const next = copyOf(value);
    const before = known;
    const changes = changesBetween(before.value, next);
    if (changes.length === 0) return;
    // Before it is written: the next change may be sent meanwhile, and may undo this one.
    known = { value: next, sends: before.sends + 1 };
    const written = storage.changeItem(key, changes, () => JSON.stringify(next));
    if (!(written instanceof Promise)) return;
    writing = true;
    const began = performance.now();
    try {
      await written;
    } catch (error) {
      if (before.sends < known.sends) known = before;
      console.error(`Failed to store ${key}: it goes with the next change`, error);
    }
    // A record with pictures keeps the disk busy: most of the time is left to others.
    await pause(Math.min(3 * (performance.now() - began), LONGEST_REST));
    writing = false;
    if (waiting.has(send)) void send();
  }

  return {
    write: () => void (writing ? waiting.add(send) : send()),
    /** The value now is what is stored. */
    settle() {
      known = { value: copyOf(value), sends: 0 };
    },
  };
}

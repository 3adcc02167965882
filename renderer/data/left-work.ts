/*
 * Keeps work on a piece alive after its screen has gone, for as long as it saves. The map holds
 * work without a screen: it is taken out on use and put back on cleanup.
 */
import { createEffect, createRoot, createSignal, getOwner, onCleanup } from "solid-js";
import { useDatabase } from "./context";
import type { Database } from "./database";

interface LeftWork<Work> {
  readonly work: Work;
  readonly show: (isShown: boolean) => void;
}

/** Work on pieces, by their books and piece. Whoever comes back while it saves works on at the same one. */
export function createLeftWork<Work>(isSaving: (work: Work) => boolean) {
  const leftIn = new WeakMap<Database, Map<string, LeftWork<Work>>>();
  return (docId: string, begin: () => Work): Work => {
    const database = useDatabase();
    const left = leftIn.get(database) ?? new Map<string, LeftWork<Work>>();
    leftIn.set(database, left);
    const open = (end: () => void): LeftWork<Work> => {
      const work = begin();
      const [isShown, show] = createSignal(true);
      createEffect(() => {
        if (isShown() || isSaving(work)) return;
        left.delete(docId);
        end();
      });
      return { work, show };
    };
    // The root isn't disposed with the screen; the effect inside ends it.
    const used = left.get(docId) ?? createRoot(open, getOwner());
    left.delete(docId);
    used.show(true);
    onCleanup(() => {
      // Must come before `show(false)`, which can run the effect that deletes this entry.
      left.set(docId, used);
      used.show(false);
    });
    return used.work;
  };
}

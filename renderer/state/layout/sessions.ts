/*
 * Hands out views and tabs per session and limits how many sessions the layout record remembers.
 * Each read of a key through a view or its tabs passes through touch, which notes the time of use
 * and seeds the scroll positions. Scroll changes are held back by the scroll persistence and come
 * back through onFlush, which stores them and prunes. The first pruning waits until the stored
 * layout is ready.
 */
import { type Accessor, batch, createEffect, onCleanup, onMount, untrack } from "solid-js";
import { produce, type SetStoreFunction, type Store } from "solid-js/store";
import { usePlatform } from "../../foundation/platform/context";
import { createStoredTabs } from "../tabs/stored-tabs";
import type { LayoutRecord } from "./record";
import { createScrollPersistence } from "./scroll";
import { MAX_SESSION_KEYS, pruneSessionKeys, removeSessionRecords } from "./session-keys";
import { changeSessionView, createSessionView } from "./session-view";

const SCROLL_SAVE_MS = 250;
const PENDING_MESSAGE_TTL_MS = 120_000;

/** The tabs and the view of each session; those that were left long ago are forgotten. */
export function createSessions(
  layout: Store<LayoutRecord>,
  setLayout: SetStoreFunction<LayoutRecord>,
  ready: Accessor<boolean>,
) {
  const platform = usePlatform();
  const used = new Map<string, number>();
  // The key touched last; pruning is told to keep it, even when the flush that causes the pruning
  // belongs to another session.
  let active: string | undefined;
  let pruned = false;

  const positions = createScrollPersistence({
    debounceMs: SCROLL_SAVE_MS,
    getSnapshot: (key) => layout.sessionView[key]?.scroll,
    onFlush(key, scroll) {
      const stored = layout.sessionView[key]?.scroll;
      // The scroll field is replaced as a whole, so the stored tabs are spread in first; without
      // them, a tab missing from the flush would lose its position.
      changeSessionView(setLayout, key, { scroll: { ...stored, ...scroll } });
      prune(active ?? key);
    },
  });

  function prune(keep: string) {
    const dropped = pruneSessionKeys({
      keep,
      max: MAX_SESSION_KEYS,
      used,
      view: Object.keys(layout.sessionView),
      tabs: Object.keys(layout.sessionTabs),
    });
    if (dropped.length === 0) return;
    setLayout(
      produce(({ sessionView, sessionTabs }) => {
        for (const key of dropped) {
          delete sessionView[key];
          delete sessionTabs[key];
        }
      }),
    );
    // Positions still held in memory go too, along with the time of use, so that nothing here goes
    // on counting a dropped session.
    positions.drop(dropped);
    for (const key of dropped) {
      used.delete(key);
      removeSessionRecords(key, platform);
    }
  }

  function touch(key: string) {
    active = key;
    used.set(key, Date.now());
    positions.seed(key);
    // One pruning by touch is enough for each run; later ones come from a flush or from a new
    // pending message.
    if (pruned || !ready()) return;
    pruned = true;
    prune(key);
  }
  createEffect(() => {
    // Catches up for a session touched before the layout was ready. Untracked, because touch reads
    // the layout and would otherwise tie this effect to it.
    if (ready() && active !== undefined) untrack(() => touch(active ?? ""));
  });

  /** Whoever works with a session keeps it among those used last. */
  const touching = (key: string | Accessor<string>) => () => {
    const current = typeof key === "function" ? key() : key;
    // The key above is still tracked, so readers follow a change of session, but not what touch
    // itself reads.
    untrack(() => touch(current));
    return current;
  };

  // Batched, so that flushing several sessions updates dependents once.
  const saveNow = () => batch(positions.flushAll);
  const onVisibility = () => {
    if (document.visibilityState === "hidden") saveNow();
  };
  onMount(() => {
    window.addEventListener("pagehide", saveNow);
    document.addEventListener("visibilitychange", onVisibility);
  });
  onCleanup(() => {
    window.removeEventListener("pagehide", saveNow);
    document.removeEventListener("visibilitychange", onVisibility);
    positions.dispose();
  });

  return {
    view: (key: string | Accessor<string>) =>
      createSessionView(touching(key), layout, setLayout, positions),
    tabs: (key: string | Accessor<string>) => createStoredTabs(touching(key), layout, setLayout),
    pendingMessage: {
      set(key: string, messageID: string) {
        touch(key);
        // Asked before the write below, which creates the entry; only a new entry can push the
        // number of sessions over the limit.
        const known = layout.sessionView[key] !== undefined;
        changeSessionView(setLayout, key, {
          pendingMessage: messageID,
          pendingMessageAt: Date.now(),
        });
        if (!known) prune(key);
      },
      /** Gives the message once, and only while the user still expects it. */
      consume(key: string): string | undefined {
        const { pendingMessage, pendingMessageAt } = layout.sessionView[key] ?? {};
        if (pendingMessage === undefined || pendingMessageAt === undefined) return undefined;
        // Cleared before the age is checked, so an expired message is used up as well: one set 121
        // seconds ago is erased and undefined comes back, while one of 119 seconds is returned.
        changeSessionView(setLayout, key, {
          pendingMessage: undefined,
          pendingMessageAt: undefined,
        });
        const expected = Date.now() - pendingMessageAt <= PENDING_MESSAGE_TTL_MS;
        return expected ? pendingMessage : undefined;
      },
    },
  };
}

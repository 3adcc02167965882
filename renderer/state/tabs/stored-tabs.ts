/*
 * Ties the pure tab rules to the layout store, for whichever session the key names at the time of
 * a call. Readers look the record up anew and so follow the key. Writers bring tabs to their
 * stored spelling where needed, then hand a rule to `change`, which applies it to that session's
 * record.
 */
import type { Accessor } from "solid-js";
import { produce, type SetStoreFunction, type Store } from "solid-js/store";
import type { LayoutRecord } from "../layout/record";
import {
  nextTolvoSessionTabsForActive,
  nextTolvoSessionTabsForAll,
  nextTolvoSessionTabsForClose,
  nextTolvoSessionTabsForOpen,
  renameTab,
  type SessionTabs,
  tabNormalizer,
} from "./session-tabs";

/** Opens, moves and closes the side-panel tabs of one session. */
export function createStoredTabs(
  key: Accessor<string>,
  layout: Store<LayoutRecord>,
  setLayout: SetStoreFunction<LayoutRecord>,
) {
  const tabs = (): SessionTabs => layout.sessionTabs[key()] ?? { all: [] };

  /** The rule runs on the tabs that are stored, also when these become known after the change. */
  function change(next: (current: SessionTabs | undefined) => SessionTabs | undefined) {
    // Read at once, because the update may run after the key has moved on to another session.
    const changed = key();
    setLayout(
      "sessionTabs",
      produce((all) => {
        const result = next(all[changed]);
        // A rule that returns nothing leaves the record as it was, so closing or renaming creates
        // no record where none exists.
        if (result) all[changed] = result;
      }),
    );
  }

  return {
    tabs,
    active: () => tabs().active,
    all: () => tabs().all.filter((tab) => tab !== "review"),
    setActive(tab: string | undefined) {
      const normal = tab === undefined ? undefined : tabNormalizer(key())(tab);
      change((current) => nextTolvoSessionTabsForActive(current, normal));
    },
    setAll(list: readonly string[]) {
      // Duplicates are dropped after normalizing, since two spellings may turn out to be one file.
      const all = new Set(list.map(tabNormalizer(key())));
      all.delete("review");
      change((current) => nextTolvoSessionTabsForAll(current, [...all]));
    },
    async open(tab: string) {
      const normal = tabNormalizer(key())(tab);
      change((current) => nextTolvoSessionTabsForOpen(current, normal));
    },
    close: (tab: string) =>
      change((current) => current && nextTolvoSessionTabsForClose(current, tab)),
    rename(tab: string, next: string) {
      const normal = tabNormalizer(key())(next);
      change((current) => current && renameTab(current, tab, normal));
    },
    move: (tab: string, to: number) =>
      change((current) => {
        // A tab that isn't open can't be moved into the list.
        if (!current?.all.includes(tab)) return undefined;
        const others = current.all.filter((other) => other !== tab);
        // The position counts without the moved tab: in a b c, moving a to 1 gives b a c.
        return { ...current, all: others.toSpliced(to, 0, tab) };
      }),
  };
}

/*
 * Builds the getters and setters through which a screen reads and changes one session's part of
 * the layout record. The key is an accessor that is read again at each call, so one returned
 * object follows whichever session is current. Session fields are written through
 * changeSessionView, scroll positions go to the shared scroll persistence instead, and the two
 * panels write to fields that belong to no session.
 */
import type { Accessor } from "solid-js";
import type { SetStoreFunction, Store } from "solid-js/store";
import { sameList } from "../../foundation/values";
import type { LayoutRecord, SessionViewState } from "./record";
import type { createScrollPersistence, ScrollPosition } from "./scroll";

/** Changes fields of a session's view, which may not be stored yet. */
export const changeSessionView = (
  setLayout: SetStoreFunction<LayoutRecord>,
  key: string,
  fields: Partial<SessionViewState>,
) => setLayout("sessionView", key, (view) => ({ scroll: view?.scroll ?? {}, ...fields }));

/** How a session is shown. The terminal and the review panel are one for all sessions. */
export function createSessionView(
  key: Accessor<string>,
  layout: Store<LayoutRecord>,
  setLayout: SetStoreFunction<LayoutRecord>,
  positions: ReturnType<typeof createScrollPersistence>,
) {
  const view = () => layout.sessionView[key()];
  const change = (fields: Partial<SessionViewState>) => changeSessionView(setLayout, key(), fields);
  const openPaths = () => view()?.reviewOpen ?? [];

  const panel = (opened: Accessor<boolean>, set: (opened: boolean) => void) => ({
    opened,
    open: () => set(true),
    close: () => set(false),
    toggle: () => set(!opened()),
  });

  function setOpen(paths: readonly string[]) {
    // The Set drops repeats and keeps the first place of each path: opening "b" while ["a", "b"]
    // is open yields ["a", "b"] again, and the comparison below then spares the store a write.
    const reviewOpen = [...new Set(paths)];
    if (!sameList(reviewOpen, openPaths())) change({ reviewOpen });
  }
  const openPath = (path: string) => setOpen([...openPaths(), path]);
  const closePath = (path: string) => setOpen(openPaths().filter((other) => other !== path));

  return {
    scroll: (tab: string) => positions.scroll(key(), tab),
    setScroll: (tab: string, position: ScrollPosition) => positions.setScroll(key(), tab, position),
    todoCollapsed: {
      get: () => view()?.todoCollapsed ?? false,
      set: (todoCollapsed: boolean) => change({ todoCollapsed }),
    },
    terminal: panel(
      () => layout.terminal.opened,
      (opened) => setLayout("terminal", "opened", opened),
    ),
    reviewPanel: panel(
      () => layout.review.panelOpened,
      (opened) => setLayout("review", "panelOpened", opened),
    ),
    review: {
      open: openPaths,
      setOpen,
      openPath,
      closePath,
      // Both branches end in setOpen, so toggling follows the same rule against repeats.
      togglePath: (path: string) => (openPaths().includes(path) ? closePath(path) : openPath(path)),
    },
  };
}

export type SessionView = ReturnType<typeof createSessionView>;

/*
 * Turns the panel part of the layout record into small groups of readers and setters. No state is
 * held here: readers are functions that look into the store when called, so a component that calls
 * them follows later changes, and setters write one field of the same store. Whoever shares the
 * store therefore sees the same panels.
 */
import type { SetStoreFunction, Store } from "solid-js/store";
import type { DiffStyle, FileTreeTab, LayoutRecord } from "./record";

/** Width, height and state of the window's panels. */
export function createPanels(
  layout: Store<LayoutRecord>,
  setLayout: SetStoreFunction<LayoutRecord>,
) {
  // Serves the two panels that can be opened, closed and given a width; the panel's name doubles
  // as its key in the record.
  const shown = (panel: "sidebar" | "fileTree") => ({
    opened: () => layout[panel].opened,
    open: () => setLayout(panel, "opened", true),
    close: () => setLayout(panel, "opened", false),
    toggle: () => setLayout(panel, "opened", (opened) => !opened),
    width: () => layout[panel].width,
    resize: (width: number) => setLayout(panel, "width", width),
  });

  // A folder's own entry wins even when it is false; the default counts only where there is no
  // entry.
  const workspaces = (directory: string) =>
    layout.sidebar.workspaces[directory] ?? layout.sidebar.workspacesDefault;
  const setWorkspaces = (directory: string, value: boolean) =>
    setLayout("sidebar", "workspaces", directory, value);

  return {
    sidebar: {
      ...shown("sidebar"),
      workspaces: (directory: string) => () => workspaces(directory),
      setWorkspaces,
      // Flips what is in force, not just what is stored: with no entry and a default of false, the
      // first toggle writes true for this folder.
      toggleWorkspaces: (directory: string) => setWorkspaces(directory, !workspaces(directory)),
    },
    terminal: {
      height: () => layout.terminal.height,
      resize: (height: number) => setLayout("terminal", "height", height),
    },
    review: {
      diffStyle: () => layout.review.diffStyle,
      setDiffStyle: (style: DiffStyle) => setLayout("review", "diffStyle", style),
    },
    fileTree: {
      ...shown("fileTree"),
      tab: () => layout.fileTree.tab,
      setTab: (tab: FileTreeTab) => setLayout("fileTree", "tab", tab),
    },
    session: {
      /** Nothing while what is open beside it decides. */
      width: () => layout.session.chosenWidth,
      // Passing undefined withdraws the user's choice.
      resize: (width: number | undefined) => setLayout("session", "chosenWidth", width),
    },
    mobileSidebar: {
      opened: () => layout.mobileSidebar.opened,
      show: () => setLayout("mobileSidebar", "opened", true),
      hide: () => setLayout("mobileSidebar", "opened", false),
      toggle: () => setLayout("mobileSidebar", "opened", (opened) => !opened),
    },
  };
}

/*
 * Defines the stored arrangement of a window, its starting values, and the way from older stored
 * shapes to the present one. Migration takes unknown data and treats each part by itself, so a
 * damaged part doesn't cost the others. It doesn't fill in what is missing; that is left to a
 * later merge with the defaults. Session maps get their keys rewritten first, and tabs are then
 * checked entry by entry.
 */
import { migrateLegacySessionStateKeys } from "../../foundation/storage/keys";
import { withoutNulls } from "../../foundation/storage/stored-value";
import { type Fields, isRecord } from "../../foundation/values";
import { normalizeStoredSessionTabs, type SessionTabs } from "../tabs/session-tabs";
import type { ScrollPositions } from "./scroll";

const DEFAULT_SIDEBAR_WIDTH = 344;
const DEFAULT_TERMINAL_HEIGHT = 280;
const DEFAULT_FILE_TREE_WIDTH = 200;

export type DiffStyle = "split" | "unified";
export type FileTreeTab = "changes" | "all";

/** How one session was left. */
export interface SessionViewState {
  scroll: ScrollPositions;
  todoCollapsed?: boolean;
  /** Files whose differences are open in the review. */
  reviewOpen?: readonly string[];
  /** A message to bring into view once. */
  pendingMessage?: string;
  pendingMessageAt?: number;
}

/** Tabs that follow from a folder's new-session view into the session it became. */
interface TabsHandoff {
  readonly scope: string;
  readonly dir: string;
  readonly id: string;
  /**
   * Milliseconds since the epoch, taken when the hand-off is set.
   */
  readonly at: number;
}

/** The arrangement of a window. Maps by session have session state keys. */
export interface LayoutRecord {
  sidebar: {
    opened: boolean;
    width: number;
    workspaces: Record<string, boolean>;
    /**
     * Applies to folders without an entry in workspaces.
     */
    workspacesDefault: boolean;
  };
  terminal: { height: number; opened: boolean };
  review: { diffStyle: DiffStyle; panelOpened: boolean };
  fileTree: { opened: boolean; width: number; tab: FileTreeTab };
  /**
   * Absent until the user picks a width.
   */
  session: { chosenWidth?: number | undefined };
  mobileSidebar: { opened: boolean };
  sessionTabs: Record<string, SessionTabs>;
  sessionView: Record<string, SessionViewState>;
  handoff: { tabs?: TabsHandoff };
}

/**
 * A function rather than a constant: a store writes into the object it is given, so a shared one
 * would carry changes from one layout to the next.
 */
export const defaultLayout = (): LayoutRecord => ({
  sidebar: {
    opened: false,
    width: DEFAULT_SIDEBAR_WIDTH,
    workspaces: {},
    workspacesDefault: false,
  },
  terminal: { height: DEFAULT_TERMINAL_HEIGHT, opened: false },
  review: { diffStyle: "split", panelOpened: true },
  fileTree: { opened: false, width: DEFAULT_FILE_TREE_WIDTH, tab: "changes" },
  session: {},
  mobileSidebar: { opened: false },
  sessionTabs: {},
  sessionView: {},
  handoff: {},
});

/**
 * Workspaces was once a single boolean. Its value becomes the default for every folder: true turns
 * into an empty map and workspacesDefault true.
 */
const migrateSidebar = (sidebar: Fields): Fields =>
  typeof sidebar.workspaces === "boolean"
    ? { ...sidebar, workspaces: {}, workspacesDefault: sidebar.workspaces }
    : sidebar;

function migrateFileTree(fileTree: Fields): Fields {
  // A known tab marks the present form, which is left alone, even with a width of 260.
  if (fileTree.tab === "changes" || fileTree.tab === "all") return fileTree;
  const { width } = fileTree;
  // 260 was the default of a wider panel.
  const kept = typeof width === "number" && width !== 260 ? width : DEFAULT_FILE_TREE_WIDTH;
  return { ...fileTree, opened: true, width: kept, tab: "changes" };
}

/** The review once showed together with the file tree. */
function migrateReview(review: Fields, fileTree: unknown): Fields {
  if (typeof review.panelOpened === "boolean") return review;
  // Needs the file tree as it was stored, since migrating the tree sets opened to true. From a
  // stored opened of false the review gets panelOpened false; without a boolean there it starts
  // open.
  const opened = isRecord(fileTree) ? fileTree.opened : undefined;
  return { ...review, panelOpened: typeof opened === "boolean" ? opened : true };
}

const isText = (value: unknown): value is string => typeof value === "string";

function migrateSessionTabs(stored: unknown): unknown {
  // Keys come first, because normalising the tabs below depends on the session key they end up
  // under.
  const byKey = migrateLegacySessionStateKeys(stored);
  if (!isRecord(byKey)) return byKey;
  return Object.fromEntries(
    Object.entries(byKey).flatMap(([key, tabs]) => {
      // An entry without a list of tabs can't be restored and is dropped, so { a: {} } leaves an
      // empty map. Within a good entry, values that aren't text are filtered out.
      if (!isRecord(tabs) || !Array.isArray(tabs.all)) return [];
      const { active, history } = tabs;
      const record: SessionTabs = {
        all: tabs.all.filter(isText),
        active: isText(active) ? active : undefined,
        history: Array.isArray(history) ? history.filter(isText) : undefined,
      };
      return [[key, normalizeStoredSessionTabs(key, record)]];
    }),
  );
}

/** Brings the arrangement that an older release stored into today's form. */
export function migrateLayout(stored: unknown): unknown {
  // Nulls go first, so that a null part counts as missing and the defaults can take its place. A
  // part that isn't a record skips its migration and is passed on as it is.
  const layout = withoutNulls(stored);
  if (!isRecord(layout)) return layout;
  const { sidebar, fileTree, review, sessionTabs, sessionView } = layout;
  return {
    ...layout,
    ...(isRecord(sidebar) && { sidebar: migrateSidebar(sidebar) }),
    ...(isRecord(fileTree) && { fileTree: migrateFileTree(fileTree) }),
    ...(isRecord(review) && { review: migrateReview(review, fileTree) }),
    ...(sessionTabs !== undefined && { sessionTabs: migrateSessionTabs(sessionTabs) }),
    ...(sessionView !== undefined && { sessionView: migrateLegacySessionStateKeys(sessionView) }),
  };
}

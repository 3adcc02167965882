/*
 * Describes the application's menus as plain data, built by small helpers for commands, actions,
 * links and separators. Whoever draws the menu filters menus and entries with desktopMenuVisible
 * and decides what a choice does from the field that is set. Links without a set address are left
 * out while the list is built, when the module loads.
 */
import { isSetAddress, supportUrls } from "../../../bridge/addresses";
import type { DesktopMenuAction } from "../../../bridge/shell";

/**
 * The helpers below set exactly one of command, action and href on an item. The type doesn't
 * enforce this, so an item written by hand should keep to it.
 */
export interface DesktopMenuItem {
  readonly type: "item";
  readonly label: string;
  readonly command?: string;
  readonly action?: DesktopMenuAction;
  readonly href?: string;
  /**
   * Text to display beside the label; stating it here binds no key.
   */
  readonly accelerator?: { readonly windows: string };
  readonly platforms?: readonly string[];
}

/**
 * The separator declares platforms as undefined so that the visibility check can read the field on
 * either kind of entry.
 */
export type DesktopMenuEntry =
  DesktopMenuItem | { readonly type: "separator"; readonly platforms?: undefined };

interface DesktopMenuSpec {
  readonly id: string;
  readonly label: string;
  readonly platforms?: readonly string[];
  readonly items: readonly DesktopMenuEntry[];
}

/**
 * The const assertion keeps the type as the literal "separator", which the union needs to tell
 * entries apart.
 */
const separator = { type: "separator" } as const;
/**
 * Without platforms the key is left out entirely, and the item then shows on every platform.
 */
const command = (label: string, id: string, platforms?: readonly string[]): DesktopMenuItem => ({
  type: "item",
  label,
  command: id,
  ...(platforms && { platforms }),
});
const action = (label: string, id: DesktopMenuAction, windows?: string): DesktopMenuItem => ({
  type: "item",
  label,
  action: id,
  ...(windows && { accelerator: { windows } }),
});
/**
 * Returns a list so that callers can spread it: an unset address adds nothing, where a single
 * value would leave a hole.
 */
const link = (label: string, href: string): DesktopMenuItem[] =>
  isSetAddress(href) ? [{ type: "item", label, href }] : [];
/** Separated from what stands before them, if there are any. */
const apart = (items: readonly DesktopMenuItem[]): DesktopMenuEntry[] =>
  items.length > 0 ? [separator, ...items] : [];

/**
 * The order here is the order on screen. In the help menu, if neither feedback nor bug report has
 * an address, apart gets an empty list and adds no separator, so the menu ends cleanly with the
 * log export. Action ids that begin with "edit." also matter to the menu component, which restores
 * the focus for them.
 */
export const DESKTOP_MENU: readonly DesktopMenuSpec[] = [
  {
    id: "file",
    label: "File",
    items: [
      command("New Session", "session.new"),
      command("Fork from Message...", "session.fork"),
      command("Open Project...", "project.open"),
      command("Settings", "settings.open", ["windows"]),
      action("New Window", "window.new", "Ctrl+Shift+N"),
      separator,
      action("Close Window", "window.close"),
    ],
  },
  {
    id: "edit",
    label: "Edit",
    items: [
      action("Undo", "edit.undo", "Ctrl+Z"),
      action("Redo", "edit.redo", "Ctrl+Y"),
      separator,
      action("Cut", "edit.cut", "Ctrl+X"),
      action("Copy", "edit.copy", "Ctrl+C"),
      action("Paste", "edit.paste", "Ctrl+V"),
      action("Delete", "edit.delete"),
      action("Select All", "edit.selectAll", "Ctrl+A"),
    ],
  },
  {
    id: "view",
    label: "View",
    items: [
      command("Toggle Sidebar", "sidebar.toggle"),
      command("Toggle Workspaces", "workspace.toggle"),
      separator,
      action("Reload", "view.reload"),
      action("Toggle Developer Tools", "view.toggleDevTools"),
      separator,
      action("Actual Size", "view.resetZoom", "Ctrl+0"),
      action("Zoom In", "view.zoomIn", "Ctrl++"),
      action("Zoom Out", "view.zoomOut", "Ctrl+-"),
      separator,
      action("Toggle Full Screen", "view.toggleFullscreen"),
    ],
  },
  {
    id: "go",
    label: "Go",
    items: [
      command("Back", "common.goBack"),
      command("Forward", "common.goForward"),
      separator,
      command("Previous Session", "session.previous"),
      command("Next Session", "session.next"),
      separator,
      command("Previous Project", "project.previous"),
      command("Next Project", "project.next"),
    ],
  },
  {
    id: "window",
    label: "Window",
    items: [
      action("Minimize", "window.minimize"),
      action("Maximize", "window.toggleMaximize"),
      separator,
      action("Close Window", "window.close"),
    ],
  },
  {
    id: "help",
    label: "Help",
    items: [
      ...link("Tolvo Documentation", supportUrls.documentation),
      ...link("Support Forum", supportUrls.community),
      command("Export Logs...", "logs.export"),
      ...apart([
        ...link("Share Feedback", supportUrls.feedback),
        ...link("Report a Bug", supportUrls.bugReport),
      ]),
    ],
  },
];

/**
 * No list means everywhere, but an empty list means nowhere. With ["windows"], "windows" gives
 * true and "linux" false.
 */
export const desktopMenuVisible = (
  { platforms }: { readonly platforms?: readonly string[] | undefined },
  platform: string,
) => platforms === undefined || platforms.includes(platform);

import { isSetAddress, supportUrls } from "../../../bridge/addresses";
import type { DesktopMenuAction } from "../../../bridge/shell";
import type { TextKey } from "../../i18n/dictionary";

export interface DesktopMenuItem {
  readonly type: "item";
  readonly label: TextKey;
  readonly command?: string;
  readonly action?: DesktopMenuAction;
  readonly href?: string;
  readonly accelerator?: { readonly windows: string };
  readonly platforms?: readonly string[];
}

export type DesktopMenuEntry =
  DesktopMenuItem | { readonly type: "separator"; readonly platforms?: undefined };

interface DesktopMenuSpec {
  readonly id: string;
  readonly label: TextKey;
  readonly platforms?: readonly string[];
  readonly items: readonly DesktopMenuEntry[];
}

const separator = { type: "separator" } as const;
const command = (label: TextKey, id: string, platforms?: readonly string[]): DesktopMenuItem => ({
  type: "item",
  label,
  command: id,
  ...(platforms && { platforms }),
});
const action = (label: TextKey, id: DesktopMenuAction, windows?: string): DesktopMenuItem => ({
  type: "item",
  label,
  action: id,
  ...(windows && { accelerator: { windows } }),
});
const link = (label: TextKey, href: string): DesktopMenuItem[] =>
  isSetAddress(href) ? [{ type: "item", label, href }] : [];
/** Separated from what stands before them, if there are any. */
const apart = (items: readonly DesktopMenuItem[]): DesktopMenuEntry[] =>
  items.length > 0 ? [separator, ...items] : [];

export const DESKTOP_MENU: readonly DesktopMenuSpec[] = [
  {
    id: "file",
    label: "desktopMenu.file",
    items: [
      command("desktopMenu.newSession", "session.new"),
      command("desktopMenu.forkFromMessage", "session.fork"),
      command("desktopMenu.openProject", "project.open"),
      command("desktopMenu.settings", "settings.open", ["windows"]),
      action("desktopMenu.newWindow", "window.new", "Ctrl+Shift+N"),
      separator,
      action("desktopMenu.closeWindow", "window.close"),
    ],
  },
  {
    id: "edit",
    label: "desktopMenu.edit",
    items: [
      action("desktopMenu.undo", "edit.undo", "Ctrl+Z"),
      action("desktopMenu.redo", "edit.redo", "Ctrl+Y"),
      separator,
      action("desktopMenu.cut", "edit.cut", "Ctrl+X"),
      action("desktopMenu.copy", "edit.copy", "Ctrl+C"),
      action("desktopMenu.paste", "edit.paste", "Ctrl+V"),
      action("desktopMenu.delete", "edit.delete"),
      action("desktopMenu.selectAll", "edit.selectAll", "Ctrl+A"),
    ],
  },
  {
    id: "view",
    label: "desktopMenu.view",
    items: [
      command("desktopMenu.toggleSidebar", "sidebar.toggle"),
      command("desktopMenu.toggleWorkspaces", "workspace.toggle"),
      separator,
      action("desktopMenu.reload", "view.reload"),
      action("desktopMenu.toggleDeveloperTools", "view.toggleDevTools"),
      separator,
      action("desktopMenu.actualSize", "view.resetZoom", "Ctrl+0"),
      action("desktopMenu.zoomIn", "view.zoomIn", "Ctrl++"),
      action("desktopMenu.zoomOut", "view.zoomOut", "Ctrl+-"),
      separator,
      action("desktopMenu.toggleFullScreen", "view.toggleFullscreen"),
    ],
  },
  {
    id: "go",
    label: "desktopMenu.go",
    items: [
      command("desktopMenu.back", "common.goBack"),
      command("desktopMenu.forward", "common.goForward"),
      separator,
      command("desktopMenu.previousSession", "session.previous"),
      command("desktopMenu.nextSession", "session.next"),
      separator,
      command("desktopMenu.previousProject", "project.previous"),
      command("desktopMenu.nextProject", "project.next"),
    ],
  },
  {
    id: "window",
    label: "desktopMenu.window",
    items: [
      action("desktopMenu.minimize", "window.minimize"),
      action("desktopMenu.maximize", "window.toggleMaximize"),
      separator,
      action("desktopMenu.closeWindow", "window.close"),
    ],
  },
  {
    id: "help",
    label: "desktopMenu.help",
    items: [
      ...link("desktopMenu.tolvoDocumentation", supportUrls.documentation),
      ...link("desktopMenu.supportForum", supportUrls.community),
      command("desktopMenu.exportLogs", "logs.export"),
      ...apart([
        ...link("desktopMenu.shareFeedback", supportUrls.feedback),
        ...link("desktopMenu.reportABug", supportUrls.bugReport),
      ]),
    ],
  },
];

export const desktopMenuVisible = (
  { platforms }: { readonly platforms?: readonly string[] | undefined },
  platform: string,
) => platforms === undefined || platforms.includes(platform);

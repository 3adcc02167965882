/*
 * Maps the name of a menu entry to a call on the window, or on the context for what concerns more
 * than that window. The promise settles with the action, and failures reach the caller.
 */
import type { DesktopMenuAction } from "../../bridge/shell";
import type { ShellWindow } from "../../platform/shell/shell";
import { steppedZoom, zoomTo } from "./zoom";

interface MenuContext {
  openWindow(): Promise<unknown>;
  relaunch(): Promise<void>;
}

/** Carries out an entry of the in-window menu for the window that it was chosen in. */
export async function runDesktopMenuAction(
  window: ShellWindow,
  action: DesktopMenuAction,
  context: MenuContext,
): Promise<void> {
  switch (action) {
    case "edit.undo":
    case "edit.redo":
    case "edit.cut":
    case "edit.copy":
    case "edit.paste":
    case "edit.delete":
    case "edit.selectAll":
      // "edit.selectAll" becomes "selectAll".
      return window.edit(action.slice("edit.".length));
    case "view.reload":
      return window.reload();
    case "view.resetZoom":
      return zoomTo(window, 1);
    case "view.zoomIn":
      // Steps from the window's present factor, so 1 goes to 1.2.
      return zoomTo(window, steppedZoom(window.zoomFactor(), "in"));
    case "view.zoomOut":
      return zoomTo(window, steppedZoom(window.zoomFactor(), "out"));
    case "view.toggleFullscreen":
      return window.toggleFullScreen();
    case "view.toggleDevTools":
      // The browser offers its own.
      return;
    case "window.new":
      await context.openWindow();
      return;
    case "window.minimize":
      return window.minimise();
    case "window.toggleMaximize":
      return window.toggleMaximise();
    case "window.close":
      // A false answer from leave keeps the window open.
      if (await window.leave()) await window.close();
      return;
    case "app.relaunch":
      return context.relaunch();
    default:
      // A new action without a case fails to compile here; the throw meets names that arrive
      // unchecked at run time.
      throw new Error(`Unknown menu action: ${action satisfies never}`);
  }
}

import { lazy, onCleanup } from "solid-js";
import { listen } from "../foundation/window-events";
import { useDialog } from "../kit/dialog/stack";
import { openProviderDialog } from "../settings/providers/provider-dialog";

const DialogSettings = lazy(() => import("../settings/dialog/dialog-settings"));
const DialogSelectServer = lazy(() => import("../settings/servers/select-server"));

/** The dialogs that any screen of the window may ask for. */
export function createLayoutDialogs() {
  const dialog = useDialog();
  const settings = (tab?: string, isNew?: boolean) => () => (
    <DialogSettings defaultTab={tab} isNew={isNew} />
  );
  const openSettings = (tab?: string, isNew?: boolean) => dialog.show(settings(tab, isNew));
  async function pushSettings(tab?: string) {
    // The dialog behind hides from screen readers what comes empty at first.
    await DialogSettings.preload();
    await dialog.push(settings(tab));
  }
  onCleanup(
    listen("tolvo-open-settings", (detail) =>
      detail?.inFront
        ? void pushSettings(detail.tab)
        : void openSettings(detail?.tab, detail?.isNew),
    ),
  );
  return {
    openSettings,
    connectProvider: () => openProviderDialog(dialog),
    switchServer: () => dialog.show(() => <DialogSelectServer />),
  };
}

export type LayoutDialogs = ReturnType<typeof createLayoutDialogs>;

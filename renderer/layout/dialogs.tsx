import { lazy, onCleanup } from "solid-js";
import { listen } from "../foundation/window-events";
import { useDialog } from "../kit/dialog/stack";
import { openProviderDialog } from "../settings/providers/provider-dialog";

const DialogSettings = lazy(() => import("../settings/dialog/dialog-settings"));
const DialogSelectServer = lazy(() => import("../settings/servers/select-server"));

/** The dialogs that any screen of the window may ask for. */
export function createLayoutDialogs() {
  const dialog = useDialog();
  const openSettings = (tab?: string) => dialog.show(() => <DialogSettings defaultTab={tab} />);
  onCleanup(listen("tolvo-open-settings", (detail) => openSettings(detail?.tab)));
  return {
    openSettings,
    connectProvider: () => openProviderDialog(dialog),
    switchServer: () => dialog.show(() => <DialogSelectServer />),
  };
}

export type LayoutDialogs = ReturnType<typeof createLayoutDialogs>;

import { lazy, onCleanup } from "solid-js";
import { listen } from "../foundation/window-events";
import { useDialog } from "../kit/dialog/stack";
import { openProviderDialog } from "../settings/providers/provider-dialog";

const DialogSettings = lazy(() => import("../settings/dialog/dialog-settings"));
const DialogSelectServer = lazy(() => import("../settings/servers/select-server"));

/** The dialogs that any screen of the window may ask for. */
export function createLayoutDialogs() {
  const dialog = useDialog();
  onCleanup(
    listen("tolvo-open-settings", async ({ tab, inFront, ...place }) => {
      // The dialog behind hides from screen readers what comes empty at first.
      if (inFront) await DialogSettings.preload();
      const open = inFront ? dialog.push : dialog.show;
      await open(() => <DialogSettings defaultTab={tab} {...place} />);
    }),
  );
  return {
    openSettings: () => dialog.show(() => <DialogSettings />),
    connectProvider: () => openProviderDialog(dialog),
    switchServer: () => dialog.show(() => <DialogSelectServer />),
  };
}

export type LayoutDialogs = ReturnType<typeof createLayoutDialogs>;

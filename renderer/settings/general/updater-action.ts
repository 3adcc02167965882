/*
 * Turns the state of the updater into the label of a button and the step that a press runs. It is
 * a pure function, so it can be tested without an updater.
 */
import type { UpdaterState } from "../../foundation/platform/platform";
import type { TextKey } from "../../i18n/dictionary";

interface UpdaterAction {
  readonly label: TextKey;
  /**
   * Absent when a press has nothing to do; the general page disables its button then.
   */
  readonly run?: "check" | "install";
}

/** What the button says and does while the updater is in a state. */
export function updaterAction(state: UpdaterState | undefined): UpdaterAction {
  switch (state?.status) {
    case "checking":
      return { label: "settings.updates.action.checking" };
    case "downloading":
      return { label: "settings.updates.action.downloading" };
    case "installing":
      return { label: "settings.updates.action.installing" };
    case "ready":
      return { label: "toast.update.action.installRestart", run: "install" };
    case undefined:
    case "disabled":
      return { label: "settings.updates.action.checkNow" };
    // Any other status, such as "error", lets the user check again.
    default:
      return { label: "settings.updates.action.checkNow", run: "check" };
  }
}

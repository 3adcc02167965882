import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import type { UpdaterState } from "../../foundation/platform/platform";
import type { TextKey } from "../../i18n/dictionary";
import { showToast } from "../../kit/toast/toast";

export interface UpdaterAction {
  readonly label: TextKey;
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
    default:
      return { label: "settings.updates.action.checkNow", run: "check" };
  }
}

export function useUpdaterAction() {
  const { updater, version } = usePlatform();
  const { t } = useLanguage();
  const action = () => updaterAction(updater?.state());

  async function check() {
    const state = await updater?.check();
    if (state?.status === "up-to-date") {
      showToast({
        variant: "success",
        icon: "circle-check",
        title: t("settings.updates.toast.latest.title"),
        description: t("settings.updates.toast.latest.description", { version }),
      });
    } else if (state?.status === "error") {
      showToast({
        variant: "error",
        title: t("common.requestFailed"),
        description: state.message,
      });
    }
  }

  return {
    action,
    async run() {
      const { run } = action();
      if (run === "install") await updater?.install();
      else if (run === "check") await check();
    },
  };
}

/*
 * Joins the updater to the button of the general page: one function tells what the button offers,
 * the other does it and reports the result of a check.
 */
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { showToast } from "../../kit/toast/toast";
import { updaterAction } from "./updater-action";

export function useUpdaterAction() {
  const { updater, version } = usePlatform();
  const { t } = useLanguage();
  // Worked out at each call, so a press acts on the state of that moment. Without an updater the
  // state is undefined.
  const action = () => updaterAction(updater?.state());

  async function check() {
    const state = await updater?.check();
    // Only these two results are told here; any other one passes without a message.
    if (state?.status === "up-to-date") {
      showToast({
        variant: "success",
        icon: "circle-check",
        title: t("settings.updates.toast.latest.title"),
        description: t("settings.updates.toast.latest.description", { version }),
      });
    } else if (state?.status === "error") {
      tellFailure(state.message, t("common.requestFailed"));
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

/*
 * Keeps the state of updates that the title bar button and the toasts share. Once the settings are
 * ready it starts a timer, asks whether an earlier update failed, and makes a first check. Each
 * check refreshes the available release, while installing starts only from a user's action.
 */
import { createEffect, createSignal, onCleanup } from "solid-js";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { useSettings } from "../../foundation/settings/context";
import { showToast } from "../../kit/toast/toast";
import { errorMessage } from "../../sync/requests/server-error";

const CHECK_PERIOD = 600_000;

/** Asks for a newer release at the start and every ten minutes, and installs it when told. */
export function createUpdates() {
  const platform = usePlatform();
  const settings = useSettings();
  const { t } = useLanguage();
  const [available, setAvailable] = createSignal<{ version: string | undefined }>();
  const [installing, setInstalling] = createSignal(false);
  // Limits the toast to one for the life of this state; later checks still refresh the release.
  let told = false;

  async function install() {
    // The toast and the title bar can both call this, so a second call during an installation does
    // nothing.
    if (installing()) return;
    setInstalling(true);
    try {
      await platform.update();
    } catch (error) {
      tellFailure(errorMessage(error, "Erreur inconnue"), t("common.requestFailed"));
    } finally {
      // Reached without an error when the user stays, to save his work first.
      setInstalling(false);
    }
  }

  async function check() {
    const answer = await platform.checkUpdate().catch(() => undefined);
    // A failed check leaves the release found earlier in place; only an answer that there is none
    // clears it.
    if (!answer) return;
    setAvailable(answer.updateAvailable ? { version: answer.version } : undefined);
    if (!answer.updateAvailable || told) return;
    told = true;
    // Without a version this is not a text, and the filter below drops it, so the notes do not
    // start with an empty line.
    const news = answer.version && t("toast.update.description", { version: answer.version });
    showToast({
      persistent: true,
      icon: "download",
      title: t("toast.update.title"),
      description: [news, answer.releaseNotes].filter(Boolean).join("\n"),
      actions: [
        { label: t("toast.update.action.installRestart"), onClick: () => void install() },
        { label: t("toast.update.action.notYet"), onClick: "dismiss" },
      ],
    });
  }

  async function tellShown() {
    const failed = await platform.windowShown().catch(() => null);
    if (!failed) return;
    showToast({
      persistent: true,
      icon: "warning",
      title: t("toast.update.failed.title"),
      description: t("toast.update.failed.description", {
        failed,
        version: platform.version ?? "",
      }),
    });
  }

  let timer: ReturnType<typeof setInterval> | undefined;
  createEffect(() => {
    // The effect may run again when readiness changes; the timer shows that it has already
    // started, so there is never a second interval.
    if (timer !== undefined || !settings.ready()) return;
    timer = setInterval(() => void check(), CHECK_PERIOD);
    void tellShown();
    void check();
  });
  onCleanup(() => clearInterval(timer));

  return { available, installing, install };
}

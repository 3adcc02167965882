/*
 * Shows an install button in the title bar for as long as the shared update state holds a release.
 * Its look follows that state: the label changes and the button is disabled during an
 * installation, and the version is added only when it is known.
 */
import { Show } from "solid-js";
import { InTitlebar } from "../../chrome/titlebar/places";
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { useLayout } from "../../state/layout/context";
import { useShell } from "../shell";

/** Installs a newer release from the title bar. */
export function TolvoUpdateNav() {
  const layout = useLayout();
  const { t } = useLanguage();
  const { updates } = useShell();
  return (
    <Show when={updates.available()}>
      {(release) => {
        // A function, so that the tooltip and the accessible name follow a release found by a
        // later check. Without a version it falls back to the wording for installing and
        // restarting.
        const title = () => {
          const { version } = release();
          return version
            ? t("toast.update.description", { version })
            : t("toast.update.action.installRestart");
        };
        // The button changes its place in the title bar as the sidebar opens and closes.
        return (
          <InTitlebar place={layout.sidebar.opened() ? "mainLeft" : "left"}>
            <TolvoButton
              class="tolvo-session-header-update"
              variant="primary"
              size="small"
              title={title()}
              aria-label={title()}
              disabled={updates.installing()}
              onClick={() => void updates.install()}
            >
              <OutlineIcon name="download" size={14} />
              <span class="tolvo-session-header-update-label">
                {updates.installing()
                  ? t("settings.updates.action.installing")
                  : t("toast.update.title")}
              </span>
              <Show when={release().version}>
                {(version) => <span class="tolvo-session-header-update-version">{version()}</span>}
              </Show>
            </TolvoButton>
          </InTitlebar>
        );
      }}
    </Show>
  );
}

/*
 * Shows the tree of a company's folder, with a button for a new conversation and a search field,
 * above a footer that stands for any project. Only a company folder gets the upper part, and while
 * a workspace setting is open, the workspace sections take its place. The typed filter is kept
 * here and passed down to the tree, which does the searching.
 */
import { createEffect, createSignal, on, Show } from "solid-js";
import { isSetAddress, supportUrls } from "../../../bridge/addresses";
import { base64Encode } from "../../foundation/base64";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { isCompanyWorktreePath } from "../../state/layout/company-folder";
import { useShell } from "../shell";
import { TolvoLocalWorkspace } from "./company-sidebar";
import { WorkspaceSections } from "./workspace-sections";
import "./panel.css";

/** What the sidebar holds for the project on screen. */
export function SidebarPanel() {
  const { place, navigation } = useShell();
  const { t } = useLanguage();
  const platform = usePlatform();
  const [filter, setFilter] = createSignal("");
  const worktree = () => place.currentProject()?.worktree;
  // Gives the folder itself and not a yes or no, since the keyed condition below hands this value
  // on and rebuilds its content when it changes. With no project, or one that is no company
  // folder, it is undefined.
  const company = () => {
    const folder = worktree();
    return folder && isCompanyWorktreePath(folder) ? folder : undefined;
  };
  // The filter outlives the keyed content, so it has to be emptied by hand when the project
  // changes. The deferral skips the first run, when it is empty anyway.
  createEffect(on(worktree, () => setFilter(""), { defer: true }));

  return (
    <div
      class="app-shell-sidebar-panel"
      classList={{ "tolvo-real-sidebar-panel": company() !== undefined }}
      data-tolvo-sidebar={company() && "company"}
    >
      <Show when={company()} keyed>
        {(folder) => (
          <Show when={!place.workspaceSetting()} fallback={<WorkspaceSections />}>
            <TolvoButton
              class="tolvo-real-sidebar-primary"
              variant="primary"
              onClick={() => {
                // The address carries the encoded folder and no session ID. If it is already the
                // current one, the event after it still goes out.
                navigation.navigateWithSidebarReset(`/${base64Encode(folder)}/session`);
                announce("tolvo-show-conversation");
              }}
            >
              <OutlineIcon name="square-pen" />
              {t("command.session.new")}
            </TolvoButton>
            <div class="tolvo-canon-sidebar-search">
              <OutlineIcon name="search" />
              <input
                class="tolvo-real-sidebar-search-input"
                type="search"
                aria-label={t("palette.search.placeholder")}
                placeholder="Rechercher..."
                value={filter()}
                onInput={(event) => setFilter(event.currentTarget.value)}
              />
            </div>
            <div class="tolvo-real-sidebar-content tolvo-scroll-fade tolvo-scroll-fade-ends">
              <TolvoLocalWorkspace worktree={folder} filter={filter()} />
            </div>
          </Show>
        )}
      </Show>
      <footer class="tolvo-real-sidebar-footer">
        <button
          type="button"
          class="tolvo-canon-sidebar-row tolvo-real-sidebar-row tolvo-real-sidebar-footer-row"
          data-muted="true"
          onClick={() => announce("tolvo-open-settings", {})}
        >
          <OutlineIcon name="settings" />
          {t("sidebar.settings")}
        </button>
        <Show when={isSetAddress(supportUrls.community)}>
          <button
            type="button"
            class="tolvo-canon-sidebar-row tolvo-real-sidebar-row tolvo-real-sidebar-footer-row"
            data-muted="true"
            onClick={() => platform.openLink(supportUrls.community)}
          >
            <OutlineIcon name="circle-question-mark" />
            {t("sidebar.help")}
          </button>
        </Show>
      </footer>
    </div>
  );
}

/*
 * Places the session's controls into two areas of the title bar: the search in the centre, the
 * rest at the right. Settings decide whether the search and the status are shown, and the kind of
 * session decides on the workflow button and the scope selector. The review toggle has no such
 * condition. Search and review take their shortcuts from the command registry, so what is
 * displayed follows the registered commands.
 */
import { Show } from "solid-js";
import { InTitlebar } from "../../chrome/titlebar/places";
import { useCommand } from "../../foundation/commands/context";
import { useLanguage } from "../../foundation/language/context";
import { useSettings } from "../../foundation/settings/context";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { Tooltip, TooltipKeybind } from "../../kit/tooltip/tooltip";
import { useSessionDesk } from "../desk";
import { StatusPopover } from "./status-popover";
import { TolvoWorkScopeSelector } from "./work-scope-selector";
import { TolvoWorkflowButton } from "./workflow-button";
import "./session-header.css";

/** The session's controls in the window's title bar. */
export function SessionHeader() {
  const { visibility } = useSettings();
  const { t } = useLanguage();
  // The workflow button and the scope selector appear for company sessions alone, as asked of the
  // desk's scope.
  const { scope } = useSessionDesk();
  return (
    <>
      <InTitlebar place="center">
        <Show when={visibility.search()}>
          <SearchButton />
        </Show>
      </InTitlebar>
      <InTitlebar place="right">
        <div data-component="session-header">
          <Show when={scope.isCompanySession()}>
            <TolvoWorkflowButton />
            <TolvoWorkScopeSelector />
          </Show>
          <Show when={visibility.status()}>
            <Tooltip placement="bottom" value={t("status.popover.trigger")}>
              <StatusPopover />
            </Tooltip>
          </Show>
          <ReviewToggle />
        </div>
      </InTitlebar>
    </>
  );
}

/**
 * Holds no search of its own: a click triggers "file.open", the same command whose shortcut is
 * displayed.
 */
function SearchButton() {
  const { t } = useLanguage();
  const command = useCommand();
  // A function, so the hint follows a changed shortcut; when there is none, the key hint is left
  // out.
  const keybind = () => command.keybind("file.open");
  return (
    <button
      type="button"
      class="tolvo-canon-search"
      data-component="session-search"
      aria-label={t("session.header.searchFiles")}
      onClick={() => command.trigger("file.open")}
    >
      <OutlineIcon name="search" />
      <span data-slot="session-search-label">Rechercher</span>
      <Show when={keybind()}>
        <kbd class="tolvo-canon-search-action">{keybind()}</kbd>
      </Show>
    </button>
  );
}

/**
 * The click goes straight to the desk's panes, while the command supplies the label and the
 * shortcut in the tooltip. Expanded and pressed both read isReviewOpen, so what assistive tools
 * announce follows the pane even when it is opened from elsewhere.
 */
function ReviewToggle() {
  const { t } = useLanguage();
  const command = useCommand();
  const { panes } = useSessionDesk();
  return (
    <TooltipKeybind
      placement="bottom"
      title={t("command.review.toggle")}
      keybind={command.keybind("review.toggle")}
    >
      <TolvoIconButton
        icon="panel-right"
        aria-label={t("command.review.toggle")}
        aria-controls="review-panel"
        aria-expanded={panes.isReviewOpen()}
        aria-pressed={panes.isReviewOpen()}
        onClick={panes.toggleReview}
      />
    </TooltipKeybind>
  );
}

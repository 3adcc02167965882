/*
 * Builds the commands for opening and closing files, adding selected lines to the prompt, toggling
 * the review and focusing the field. The active file tab leads to a path, and the path to the
 * lines selected in it; both the disabled state and the handler rest on that lookup. The list is
 * made anew at each call, so it follows the tabs and the selection.
 */
import { selectionFromLines } from "../../composer/request/file-address";
import type { CommandOption } from "../../foundation/commands/registry";
import { useLanguage } from "../../foundation/language/context";
import { showToast } from "../../kit/toast/toast";
import { useFile } from "../../state/files/context";
import { usePrompt } from "../../state/prompt/context";
import { previewSelectedLines } from "../../viewers/lines/selected-lines";
import type { Panes } from "../panes";
import type { ShownSession } from "../shown-session";
import type { PanelTabs } from "../side-panel/panel-tabs";

/** The side panel and the prompt field. */
export function panelCommands(
  shown: ShownSession,
  panes: Panes,
  panelTabs: PanelTabs,
  openFile: () => void,
  focusPrompt: () => void,
) {
  const { t } = useLanguage();
  const file = useFile();
  const prompt = usePrompt();

  // Undefined unless a file tab is active and lines are selected in its file. An absent tab is
  // looked up as an empty string, and without a path the lines aren't asked for.
  const selection = () => {
    const path = file.pathFromTab(panelTabs.activeFileTab() ?? "");
    const lines = path ? file.selectedLines(path) : undefined;
    return path && lines ? { path, lines } : undefined;
  };
  // Looks the selection up again at the moment of use, as it may be gone since the list was built;
  // a toast then explains why nothing was added.
  function addSelection() {
    const selected = selection();
    if (!selected) {
      const description = t("toast.context.noLineSelection.description");
      showToast({ title: t("toast.context.noLineSelection.title"), description });
      return;
    }
    const { path, lines } = selected;
    // A file whose content isn't there counts as empty text. If no preview comes of it, the field
    // is left out, and path and lines are still added.
    const preview = previewSelectedLines(file.get(path)?.content?.content ?? "", lines);
    prompt.context.add({
      type: "file",
      path,
      selection: selectionFromLines(lines),
      ...(preview && { preview }),
    });
  }

  return (): CommandOption[] => {
    const closable = panelTabs.closableTab();
    // Built in any case, but listed below only if there is a tab to close.
    const closeTab = {
      id: "tab.close",
      title: t("command.tab.close"),
      description: t("command.tab.close.description"),
      category: t("command.category.file"),
      keybind: "mod+w",
      // Closes the tab that was closable when the list was made.
      onSelect: () => closable && shown.tabs().close(closable),
    };
    return [
      {
        id: "file.open",
        title: t("command.file.open"),
        description: t("palette.search.placeholder"),
        category: t("command.category.file"),
        keybind: "mod+k,mod+p",
        slash: "open",
        onSelect: openFile,
      },
      // Without a tab the shortcut is the system's.
      ...(closable ? [closeTab] : []),
      {
        id: "context.addSelection",
        title: t("command.context.addSelection"),
        description: t("command.context.addSelection.description"),
        category: t("command.category.context"),
        keybind: "mod+shift+l",
        disabled: !selection(),
        onSelect: addSelection,
      },
      {
        id: "review.toggle",
        title: t("command.review.toggle"),
        description: t("command.review.toggle.description"),
        category: t("command.category.view"),
        keybind: "mod+shift+r",
        onSelect: panes.toggleReview,
      },
      {
        id: "input.focus",
        title: t("command.input.focus"),
        description: t("command.input.focus.description"),
        category: t("command.category.view"),
        keybind: "ctrl+l",
        onSelect: focusPrompt,
      },
    ];
  };
}

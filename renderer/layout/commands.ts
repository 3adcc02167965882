/*
 * Gathers the commands of the window into one list and registers it under the name "layout". Most
 * entries hand over to the dialogs, the shell or the theme, while the small functions at the top
 * serve those that need a lookup, a toast or a failure message first. Themes and languages add one
 * entry for each id or locale, besides the command that steps to the next. The function has to run
 * while a component is set up, since it reads its contexts there and its handlers run much later.
 */
import { tellFailure } from "../forms/failure";
import { useCommand } from "../foundation/commands/context";
import { useLanguage } from "../foundation/language/context";
import { usePlatform } from "../foundation/platform/context";
import { showToast } from "../kit/toast/toast";
import { useLayout } from "../state/layout/context";
import { errorMessage } from "../sync/requests/server-error";
import { useTheme } from "../theme/context";
import type { LayoutDialogs } from "./dialogs";
import { stepAround } from "./sessions/moves";
import { useShell } from "./shell";
import { WIDE_WINDOW } from "./wide-window";

/** What the whole window answers to, by keys, menus and the palette. */
export function registerLayoutCommands(dialogs: LayoutDialogs) {
  const { connectProvider, openSettings, switchServer } = dialogs;
  // The contexts are taken here and not in the handlers: Solid finds a context through the owner
  // that is running, and a key press or menu choice has none.
  const command = useCommand();
  const language = useLanguage();
  const theme = useTheme();
  const layout = useLayout();
  const platform = usePlatform();
  const { place, sessions, companies, workspaces } = useShell();
  const { t } = language;

  function setLocale(locale: (typeof language.locales)[number]) {
    // Choosing the language already in use ends here, without a toast that would announce a
    // change.
    if (locale === language.locale()) return;
    language.setLocale(locale);
    // The texts are looked up after the switch, and the description names the language just
    // chosen.
    showToast({
      title: t("toast.language.title"),
      description: t("toast.language.description", { language: language.label(locale) }),
    });
  }

  function cycleLanguage() {
    const { locales } = language;
    // `stepAround` gets the length, the current index and a step of 1: with the second of three
    // locales in use, that is 3, 1 and 1. An index outside the list would give undefined, which
    // the next line skips.
    const next = locales[stepAround(locales.length, locales.indexOf(language.locale()), 1)];
    if (next) setLocale(next);
  }

  // Steps as `cycleLanguage` does, but sets the theme directly, without the preview that the
  // single theme commands go through. With no theme to step to, neither the theme nor the toast
  // changes.
  function cycleTheme() {
    const ids = theme.ids();
    const next = ids[stepAround(ids.length, ids.indexOf(theme.themeId()), 1)];
    if (!next) return;
    theme.setTheme(next);
    showToast({ title: t("toast.theme.title"), description: theme.name(next) });
  }

  const exportLogs = () =>
    platform.exportDebugLogs().catch((error: unknown) => {
      // The rejection ends here as a message to the user, so the command can drop the promise
      // without leaving an unhandled rejection. `common.requestFailed` is handed along as the text
      // to fall back on.
      tellFailure(
        errorMessage(error, t("common.requestFailed"), t),
        t("error.page.action.exportLogs"),
      );
    });

  function archiveShown() {
    // The command is enabled as soon as the address has a folder and a session id, but that
    // session may not be among the current ones. Then nothing is archived.
    const shown = place.currentSessions().find(({ id }) => id === place.params.id);
    if (shown) void sessions.archiveSession(shown);
  }

  // A function and not a finished array: titles, `disabled` flags and the list of themes are read
  // when it is called, so calling it again gives them as they are then.
  command.register("layout", () => {
    const category = (name: CategoryName) => t(`command.category.${name}`);
    return [
      {
        id: "sidebar.toggle",
        title: t("command.sidebar.toggle"),
        description: t("command.sidebar.toggle.description"),
        category: category("view"),
        keybind: "mod+b",
        // The width is read at each toggle, so a resized window is judged by its present size. At
        // exactly `WIDE_WINDOW` the wide sidebar is the one that toggles.
        onSelect: () => (innerWidth < WIDE_WINDOW ? layout.mobileSidebar : layout.sidebar).toggle(),
      },
      {
        id: "project.open",
        title: t("command.project.open"),
        category: category("project"),
        keybind: "mod+o",
        onSelect: companies.create,
      },
      {
        id: "project.previous",
        title: t("command.project.previous"),
        category: category("project"),
        keybind: "mod+alt+arrowup",
        // The sign gives the direction: -1 for the previous, 1 for the next. The session commands
        // below keep to the same rule.
        onSelect: () => sessions.navigateProjectByOffset(-1),
      },
      {
        id: "project.next",
        title: t("command.project.next"),
        category: category("project"),
        keybind: "mod+alt+arrowdown",
        onSelect: () => sessions.navigateProjectByOffset(1),
      },
      {
        id: "provider.connect",
        title: t("command.provider.connect"),
        description: t("command.provider.connect.description"),
        category: category("provider"),
        onSelect: connectProvider,
      },
      {
        id: "server.switch",
        title: t("command.server.switch"),
        category: category("server"),
        onSelect: switchServer,
      },
      {
        id: "settings.open",
        title: t("command.settings.open"),
        description: t("command.settings.open.description"),
        category: category("settings"),
        keybind: "mod+comma",
        // Wrapped so that nothing the command system may pass to a handler reaches `openSettings`
        // as an argument.
        onSelect: () => openSettings(),
      },
      {
        id: "logs.export",
        title: t("error.page.action.exportLogs"),
        category: category("settings"),
        onSelect: () => void exportLogs(),
      },
      {
        id: "session.previous",
        title: t("command.session.previous"),
        description: t("command.session.previous.description"),
        category: category("session"),
        keybind: "alt+arrowup",
        onSelect: () => sessions.navigateSessionByOffset(-1),
      },
      {
        id: "session.next",
        title: t("command.session.next"),
        description: t("command.session.next.description"),
        category: category("session"),
        keybind: "alt+arrowdown",
        onSelect: () => sessions.navigateSessionByOffset(1),
      },
      {
        id: "session.previous.unseen",
        title: t("command.session.previous.unseen"),
        category: category("session"),
        keybind: "shift+alt+arrowup",
        onSelect: () => sessions.navigateSessionByUnseen(-1),
      },
      {
        id: "session.next.unseen",
        title: t("command.session.next.unseen"),
        category: category("session"),
        keybind: "shift+alt+arrowdown",
        onSelect: () => sessions.navigateSessionByUnseen(1),
      },
      {
        id: "session.archive",
        title: t("command.session.archive"),
        description: t("command.session.archive.description"),
        category: category("session"),
        keybind: "mod+shift+backspace",
        disabled: !place.params.dir || !place.params.id,
        onSelect: archiveShown,
      },
      {
        id: "workspace.new",
        title: t("workspace.new"),
        category: category("workspace"),
        keybind: "mod+shift+w",
        disabled: !place.workspaceSetting(),
        onSelect: () => void workspaces.create(),
      },
      {
        id: "workspace.toggle",
        title: t("command.workspace.toggle"),
        description: t("command.workspace.toggle.description"),
        category: category("workspace"),
        disabled: place.currentProject()?.vcs !== "git",
        onSelect: workspaces.toggle,
      },
      {
        id: "theme.cycle",
        title: t("command.theme.cycle"),
        category: category("theme"),
        keybind: "mod+shift+t",
        onSelect: cycleTheme,
      },
      ...theme.ids().map((id) => ({
        id: `theme.set.${id}`,
        title: t("command.theme.set", { theme: theme.name(id) }),
        category: category("theme"),
        onSelect: theme.commitPreview,
        // Highlighting applies the theme as a preview and returns the function that takes it back.
        // The id is given here alone: `onSelect` commits without one, so the preview has to come
        // before the choice.
        onHighlight: () => {
          theme.previewTheme(id);
          return theme.cancelPreview;
        },
      })),
      {
        id: "language.cycle",
        title: t("command.language.cycle"),
        category: category("language"),
        onSelect: cycleLanguage,
      },
      ...language.locales.map((locale) => ({
        id: `language.set.${locale}`,
        title: t("command.language.set", { language: language.label(locale) }),
        category: category("language"),
        // Goes through the local `setLocale`, not the one of the language context, to keep the
        // toast and the check for the current language.
        onSelect: () => setLocale(locale),
      })),
    ];
  });
}

/**
 * Each name ends a translation key: "view" is looked up as `command.category.view`. A new name
 * needs its text under such a key.
 */
type CategoryName =
  | "view"
  | "project"
  | "provider"
  | "server"
  | "settings"
  | "session"
  | "workspace"
  | "theme"
  | "language";

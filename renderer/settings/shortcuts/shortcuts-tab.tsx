/*
 * Lists the commands with their keys, in groups and filtered by a search, and records new keys
 * when a row's button is pressed. Commands and stored overrides become shortcuts(), which are
 * filtered and grouped into the store that the rows read. Pressed keys come from the recorder to
 * assign, which refuses them with a toast or writes them to the settings, from where they run the
 * same way back to the rows.
 */
import { createComputed, createMemo, createSignal, For } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { useCommand } from "../../foundation/commands/context";
import { formatKeybind } from "../../foundation/commands/keybinds";
import { useLanguage } from "../../foundation/language/context";
import { useSettings } from "../../foundation/settings/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import { showToast } from "../../kit/toast/toast";
import {
  SettingsEmpty,
  SettingsFilter,
  SettingsHeader,
  SettingsPage,
  SettingsSection,
} from "../blocks/blocks";
import { conflictsOf, groupShortcuts, type Shortcut, shortcutsOf } from "./listing";
import { createRecorder } from "./recorder";
import "./shortcuts.css";

/** Which keys run what. A new shortcut counts as soon as it is pressed. */
export function SettingsKeybinds() {
  const command = useCommand();
  const { current, keybinds } = useSettings();
  const { t } = useLanguage();
  const [search, setSearch] = createSignal("");

  const shortcuts = createMemo(() =>
    shortcutsOf({
      // It opens the search, which lists no commands.
      palette: { title: t("command.palette"), description: t("palette.search.placeholder") },
      catalog: command.catalog,
      options: command.options,
      overrides: current.keybinds,
      shown: command.keybind,
    }),
  );
  // Rows keep their elements, and with them the focus, when a shortcut changes.
  const [groups, setGroups] = createStore<ReturnType<typeof groupShortcuts>>([]);
  // By default reconcile matches entries by their id, which both groups and shortcuts have, and
  // changes the store in place. As a computation it fills the store before the rows are first
  // drawn; an effect would run after that.
  createComputed(() => setGroups(reconcile(groupShortcuts(shortcuts(), search()))));
  // Only strings count, just as shortcutsOf passes over any other override. A cleared shortcut is
  // the string "none", so it can be reset as well.
  const isChanged = () => Object.values(current.keybinds).some((text) => typeof text === "string");

  const recorder = createRecorder({
    assign(id, keybind) {
      // Compares with all shortcuts and not with the filtered groups: a command that the search
      // hides still owns its keys.
      const others = conflictsOf(id, keybind, shortcuts());
      if (others.length > 0) {
        showToast({
          title: t("settings.shortcuts.conflict.title"),
          description: t("settings.shortcuts.conflict.description", {
            keybind: formatKeybind(keybind, t),
            titles: others.map(({ title }) => title).join(", "),
          }),
        });
        // Tells the recorder to go on waiting, so other keys can be tried without pressing the
        // button again.
        return false;
      }
      keybinds.set(id, keybind);
      return true;
    },
  });

  function reset() {
    // Comes first, or the row would still wait for keys and the next press would write an override
    // just after the reset.
    recorder.stop();
    keybinds.resetAll();
    showToast({
      title: t("settings.shortcuts.reset.toast.title"),
      description: t("settings.shortcuts.reset.toast.description"),
    });
  }

  // Used for the button's text and for its aria-label, so both say the same while recording, with
  // keys and without.
  const keysOf = ({ id, shown }: Shortcut) =>
    recorder.active() === id
      ? t("settings.shortcuts.pressKeys")
      : shown || t("settings.shortcuts.unassigned");

  return (
    <SettingsPage>
      <SettingsHeader
        title={t("settings.shortcuts.title")}
        description={t("settings.shortcuts.description")}
        actions={
          <TolvoButton disabled={!isChanged()} onClick={reset}>
            {t("settings.shortcuts.reset.button")}
          </TolvoButton>
        }
      />
      <SettingsFilter
        label={t("settings.shortcuts.search.placeholder")}
        value={search()}
        onChange={setSearch}
      />
      <For
        each={groups}
        fallback={
          <SettingsEmpty
            title={t("settings.shortcuts.search.empty")}
            description={`"${search()}"`}
          />
        }
      >
        {(group) => (
          <SettingsSection title={t(`settings.shortcuts.group.${group.id}`)}>
            <For each={group.shortcuts}>
              {(shortcut) => (
                <SettingsRow title={shortcut.title} description={shortcut.description}>
                  <TolvoButton
                    size="small"
                    class="shortcut-keys"
                    aria-label={`${shortcut.title} : ${keysOf(shortcut)}`}
                    aria-pressed={recorder.active() === shortcut.id}
                    data-empty={shortcut.shown ? undefined : "true"}
                    onClick={() => recorder.toggle(shortcut.id)}
                  >
                    {keysOf(shortcut)}
                  </TolvoButton>
                </SettingsRow>
              )}
            </For>
          </SettingsSection>
        )}
      </For>
    </SettingsPage>
  );
}

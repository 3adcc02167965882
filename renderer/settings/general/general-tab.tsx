/*
 * Draws the general page: language, progress bar, notifications, sounds and updates. Current
 * values come from getters of the settings context and each change goes straight to its setter, so
 * the page holds no draft and needs no save step. The row components look up their texts by one
 * short name. A sound row also folds two settings, whether a sound is on and which one it is, into
 * a single select, and lets the choices be heard through the demo player.
 */
import { createUniqueId, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { useSettings } from "../../foundation/settings/context";
import type { TextKey } from "../../i18n/dictionary";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { Select } from "../../kit/select/select";
import { SettingsRow, SettingsSelectRow } from "../../kit/settings-row/settings-row";
import { Switch } from "../../kit/switch/switch";
import { SOUND_OPTIONS } from "../../state/notifications/sounds";
import { SettingsHeader, SettingsPage, SettingsSection } from "../blocks/blocks";
import { playDemoSound, stopDemoSound } from "./sound-preview";
import { useUpdaterAction } from "./updates";

/** How the application speaks, rings and tells. Every change counts at once. */
export function SettingsGeneral() {
  const language = useLanguage();
  const { t } = language;
  const { general, notifications, sounds } = useSettings();
  const updates = useUpdaterAction();

  return (
    <SettingsPage>
      <SettingsHeader
        title={t("settings.tab.general")}
        description={t("settings.general.description")}
      />
      <SettingsSection>
        <SettingsSelectRow
          title={t("settings.general.row.language.title")}
          description={t("settings.general.row.language.description")}
          options={language.locales.map((locale) => ({
            value: locale,
            label: language.label(locale),
          }))}
          current={language.locale()}
          onSelect={language.setLocale}
        />
        <SwitchRow
          name="row.showSessionProgressBar"
          checked={general.showSessionProgressBar()}
          onChange={general.setShowSessionProgressBar}
        />
      </SettingsSection>
      <SettingsSection title={t("settings.general.section.notifications")}>
        <SwitchRow
          name="notifications.agent"
          checked={notifications.agent()}
          onChange={notifications.setAgent}
        />
        <SwitchRow
          name="notifications.errors"
          checked={notifications.errors()}
          onChange={notifications.setErrors}
        />
      </SettingsSection>
      <SettingsSection title={t("settings.general.section.sounds")}>
        <SoundRow
          name="sounds.agent"
          enabled={sounds.agentEnabled()}
          sound={sounds.agent()}
          onEnable={sounds.setAgentEnabled}
          onChoose={sounds.setAgent}
        />
        <SoundRow
          name="sounds.permissions"
          enabled={sounds.permissionsEnabled()}
          sound={sounds.permissions()}
          onEnable={sounds.setPermissionsEnabled}
          onChoose={sounds.setPermissions}
        />
        <SoundRow
          name="sounds.errors"
          enabled={sounds.errorsEnabled()}
          sound={sounds.errors()}
          onEnable={sounds.setErrorsEnabled}
          onChoose={sounds.setErrors}
        />
      </SettingsSection>
      <SettingsSection title={t("settings.general.section.updates")}>
        <SwitchRow
          name="row.releaseNotes"
          checked={general.releaseNotes()}
          onChange={general.setReleaseNotes}
        />
        <Show when={usePlatform().updater}>
          <SettingsRow
            title={t("settings.updates.row.check.title")}
            description={t("settings.updates.row.check.description")}
          >
            <TolvoButton
              size="small"
              disabled={!updates.action().run}
              onClick={() => void updates.run()}
            >
              {t(updates.action().label)}
            </TolvoButton>
          </SettingsRow>
        </Show>
      </SettingsSection>
    </SettingsPage>
  );
}

/** Names a row's title and description among the texts of this page. */
type RowName<Key = TextKey> = Key extends `settings.general.${infer Name}.title` ? Name : never;

/**
 * One name yields both texts: "notifications.agent" reads
 * settings.general.notifications.agent.title and the description beside it. A new row therefore
 * needs both keys in the dictionary.
 */
function SwitchRow(props: {
  name: RowName;
  checked: boolean;
  onChange: (checked: boolean) => void;
}) {
  const { t } = useLanguage();
  // A function, so that the title follows a change of language made on this same page. It serves
  // twice, as the visible title and as the hidden label of the switch.
  const title = () => t(`settings.general.${props.name}.title`);
  return (
    <SettingsRow title={title()} description={t(`settings.general.${props.name}.description`)}>
      <Switch checked={props.checked} onChange={props.onChange} hideLabel>
        {title()}
      </Switch>
    </SettingsRow>
  );
}

/**
 * Stands ahead of the real sounds in the select. Its id is not stored as a sound: choosing it
 * turns the enabled setting off instead. No real sound may therefore bear the id "none".
 */
const NONE: { readonly id: string; readonly label: TextKey } = {
  id: "none",
  label: "sound.option.none",
};

/**
 * Maps the two settings to one choice and back. With enabled false and sound "alert-01" the select
 * shows "none"; choosing "alert-02" then enables the row, stores the id and plays it. Moving over
 * the options plays them too, and resting on "none" only stops what is heard.
 */
function SoundRow(props: {
  name: RowName;
  enabled: boolean;
  /**
   * The last chosen id, which stays stored while the row is turned off.
   */
  sound: string;
  onEnable: (enabled: boolean) => void;
  onChoose: (sound: string) => void;
}) {
  const { t } = useLanguage();
  // Ties the select to the title of its row for assistive technology. It has to be generated,
  // since several of these rows stand on one page.
  const titleId = createUniqueId();
  /** A sound that is no longer offered shows no choice: "none" can then be chosen. */
  const current = () => (props.enabled ? SOUND_OPTIONS.find(({ id }) => id === props.sound) : NONE);

  function choose(id: string) {
    // Leaves the stored sound alone, as onChoose is not called. The stop is needed because moving
    // over the list may have started a sound.
    if (id === NONE.id) {
      props.onEnable(false);
      stopDemoSound();
      return;
    }
    // Needed when the row was off: storing the id alone would leave the select at "none" and the
    // sound silent. When the row is already on, it sets the same value again.
    props.onEnable(true);
    props.onChoose(id);
    // Ends the preview that the highlight began and starts this one after the usual rest.
    playDemoSound(id);
  }

  return (
    <SettingsRow
      title={t(`settings.general.${props.name}.title`)}
      titleId={titleId}
      description={t(`settings.general.${props.name}.description`)}
    >
      <Select
        options={[NONE, ...SOUND_OPTIONS]}
        current={current()}
        value={({ id }) => id}
        label={({ label }) => t(label)}
        onSelect={(sound) => {
          // The select may report no option at all; both settings then stay as they are.
          if (sound) choose(sound.id);
        }}
        onHighlight={({ id }) => playDemoSound(id === NONE.id ? undefined : id)}
        variant="secondary"
        size="small"
        triggerVariant="settings"
        triggerProps={{ "aria-labelledby": titleId }}
      />
    </SettingsRow>
  );
}

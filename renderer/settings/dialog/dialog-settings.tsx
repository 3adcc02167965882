/*
 * Draws the settings dialog: a column of tabs grouped in sections, and the page of the shown tab.
 * One table feeds both the triggers and the pages, so an entry there is enough to add a tab. What
 * the opener asks for, be it a new record, a closed day or a section, reaches the pages through
 * contexts and is dropped on a move to another tab. Such a move, like a press on the open tab,
 * happens only inside a callback given to dialog.leave.
 */
import { type Component, createEffect, createSignal, For, onCleanup, onMount } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import type { TextKey } from "../../i18n/dictionary";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoSettingsDialog } from "../../kit/dialog/tolvo-dialog";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { OutlineIconName } from "../../kit/icons/outline-icons";
import { Tabs } from "../../kit/tabs/tabs";
import { AskedSection } from "../blocks/blocks";
import { SettingsFixedAssets } from "../company/assets/assets-tab";
import { SettingsBanks } from "../company/bank-accounts/banks-tab";
import { SettingsCompany } from "../company/identity/company-tab";
import { SettingsPeriods } from "../company/periods/periods-tab";
import { BeginsNew, ClosedDay, TabPresses } from "../company/record/part";
import { SettingsQualification } from "../company/rules/rules-tab";
import { SettingsVehicles } from "../company/vehicles/vehicles-tab";
import { useCompanyBooks } from "../company-books";
import { warmCompany } from "../company-reads";
import { SettingsGeneral } from "../general/general-tab";
import { SettingsModels } from "../models/models-tab";
import { SettingsProviders } from "../providers/providers-tab";
import { SettingsKeybinds } from "../shortcuts/shortcuts-tab";
import "./dialog-settings.css";

/** A key of the dictionaries, or a French text of the company's own pages. */
type Label = { readonly key: TextKey } | { readonly text: string };

interface Tab {
  /**
   * Must be unique across all sections, since triggers, pages and focusTab match on it alone.
   */
  readonly value: string;
  readonly label: Label;
  readonly icon: OutlineIconName;
  /**
   * Drawn without props: a page learns what the opener asked for from the contexts around it.
   */
  readonly page: Component;
}

/**
 * The order here is the order on screen, and the first tab of the first section is the one shown
 * when the opener names none.
 */
const sections: readonly { readonly title: Label; readonly tabs: readonly Tab[] }[] = [
  {
    title: { key: "settings.section.desktop" },
    tabs: [
      {
        value: "general",
        label: { key: "settings.tab.general" },
        icon: "settings",
        page: SettingsGeneral,
      },
      {
        value: "shortcuts",
        label: { key: "settings.tab.shortcuts" },
        icon: "keyboard",
        page: SettingsKeybinds,
      },
    ],
  },
  {
    title: { text: "Société" },
    tabs: [
      {
        value: "company",
        label: { text: "Informations" },
        icon: "folder",
        page: SettingsCompany,
      },
      {
        value: "qualification",
        label: { text: "Déductibilité" },
        icon: "sliders-horizontal",
        page: SettingsQualification,
      },
      {
        value: "fixed-assets",
        label: { text: "Immobilisations" },
        icon: "scale",
        page: SettingsFixedAssets,
      },
      {
        value: "vehicles",
        label: { text: "Véhicules" },
        icon: "car",
        page: SettingsVehicles,
      },
      {
        value: "banks",
        label: { text: "Banques" },
        icon: "landmark",
        page: SettingsBanks,
      },
      {
        value: "periods",
        label: { text: "Périodes" },
        icon: "calendar-days",
        page: SettingsPeriods,
      },
    ],
  },
  {
    title: { key: "settings.section.server" },
    tabs: [
      {
        value: "providers",
        label: { key: "settings.providers.title" },
        icon: "blocks",
        page: SettingsProviders,
      },
      {
        value: "models",
        label: { key: "settings.models.title" },
        icon: "sparkles",
        page: SettingsModels,
      },
    ],
  },
];

/**
 * The name goes straight into a quoted selector, so it must not contain a double quote. Without a
 * matching tab nothing happens.
 */
const focusTab = (name: string) =>
  document.querySelector<HTMLElement>(`.settings-dialog [role=tab][data-value="${name}"]`)?.focus();

/** Everything that can be set: the application, the company, the agent server. */
export default function DialogSettings(props: {
  defaultTab?: string | undefined;
  /** The tab begins with the form of a new record. */
  isNew?: boolean | undefined;
  /** Among the periods, the one that closed this day. */
  day?: string | undefined;
  /** The title of the section that one comes for. */
  section?: string | undefined;
}) {
  const { t } = useLanguage();
  const { version } = usePlatform();
  const books = useCompanyBooks();
  const { documentElement: root } = document;
  // Marks the root element for as long as the dialog is mounted. Without the cleanup the mark
  // would outlast the dialog.
  onMount(() => root.toggleAttribute("data-settings-open", true));
  onCleanup(() => root.toggleAttribute("data-settings-open", false));
  // Runs again when the books change, and waits while there are none.
  createEffect(() => {
    const own = books();
    if (own) warmCompany(own);
  });
  const dialog = useDialog();
  // The prop is read once, so a later change of defaultTab does not move an open dialog. Without
  // it the dialog begins at "general".
  const [shown, show] = createSignal(props.defaultTab ?? sections[0]?.tabs[0]?.value ?? "");
  // A count and not a flag: two presses in a row give 1 and then 2, so whoever follows the signal
  // is told of both.
  const [presses, setPresses] = createSignal(0);
  // A plain variable, not a signal: clearing it redraws nothing. The context hands out a getter,
  // so a page that asks later finds the value of that moment.
  let isNew = props.isNew ?? false;
  // Copies taken once from the props, so that they can be cleared here while the props stay as the
  // opener gave them.
  let { day, section } = props;
  /** A press on the open tab leads back to its list. */
  const press = (tab: string) =>
    tab === shown() && dialog.leave(() => setPresses((count) => count + 1));
  const textOf = (label: Label) => ("key" in label ? t(label.key) : label.text);
  // The company's texts are French in any chosen language, so they are marked as such, for
  // instance for a screen reader's voice. Translated texts get no mark and take the language of
  // the page.
  const langOf = (label: Label) => ("key" in label ? undefined : "fr");

  return (
    <TolvoSettingsDialog
      size="x-large"
      transition
      label={t("sidebar.settings")}
      focus={props.isNew ? "field" : "dialog"}
    >
      <Tabs
        class="settings-dialog"
        orientation="vertical"
        variant="settings"
        value={shown()}
        onChange={(tab) => {
          // Without this, a report of the tab that is already shown would clear the opener's
          // requests though nobody moved. The press handler deals with that tab.
          if (tab === shown()) return;
          // Keys stay at the tab that one stays in, and go along to the other one.
          const isAsked = dialog.active?.isEntered() ?? false;
          // Runs before leave, so that the focus is back on the shown tab if the move does not
          // happen.
          if (isAsked) focusTab(shown());
          // Nothing in the callback may move out of it: if leave does not run it, the tab and the
          // opener's requests must stay as they are.
          dialog.leave(() => {
            // The three requests were meant for the first tab. They are cleared before show, so
            // that the next page already finds them empty.
            isNew = false;
            day = undefined;
            section = undefined;
            show(tab);
            // The timer lets the current work end first, so that the focus goes to the new tab
            // after the change and not during it.
            if (isAsked) setTimeout(() => focusTab(tab));
          });
        }}
      >
        <Tabs.List>
          <For each={sections}>
            {(section) => (
              <>
                <Tabs.SectionTitle>
                  <span lang={langOf(section.title)}>{textOf(section.title)}</span>
                </Tabs.SectionTitle>
                <For each={section.tabs}>
                  {(tab) => (
                    <Tabs.Trigger
                      value={tab.value}
                      lang={langOf(tab.label)}
                      onClick={() => press(tab.value)}
                    >
                      <OutlineIcon name={tab.icon} size={20} />
                      {textOf(tab.label)}
                    </Tabs.Trigger>
                  )}
                </For>
              </>
            )}
          </For>
          <footer class="settings-version">
            <span>{t("app.name.desktop")}</span>
            <span>v{version}</span>
          </footer>
        </Tabs.List>
        <TabPresses.Provider value={presses}>
          <BeginsNew.Provider value={() => isNew}>
            <ClosedDay.Provider value={() => day}>
              <AskedSection.Provider
                value={(title) => {
                  // A request is answered once: if "Banques" is asked for, the first call with
                  // that title gives true and clears it, and the next gives false. The check for
                  // undefined is needed because after that an untitled section would equal the
                  // cleared request.
                  const isAsked = title !== undefined && title === section;
                  if (isAsked) section = undefined;
                  return isAsked;
                }}
              >
                <For each={sections.flatMap(({ tabs }) => tabs)}>
                  {({ value, label, page: Page }) => (
                    <Tabs.Content value={value} lang={langOf(label)}>
                      <Page />
                    </Tabs.Content>
                  )}
                </For>
              </AskedSection.Provider>
            </ClosedDay.Provider>
          </BeginsNew.Provider>
        </TabPresses.Provider>
      </Tabs>
    </TolvoSettingsDialog>
  );
}

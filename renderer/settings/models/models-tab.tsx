/*
 * Renders the settings page that has one switch for each readable model, in one section per
 * provider. The search text and the model list feed a single memo, which filters before it groups.
 * When no group is left, the fallback tells apart server data that isn't ready, a list with models
 * of which none is shown, and a list with no models. The switches read and write visibility
 * through the models context, so the page holds no copy of it.
 */
import { createMemo, createSignal, For, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { ProviderIcon } from "../../kit/icons/provider-icon";
import { filterItems, groupItems } from "../../kit/list/filter";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import { Switch } from "../../kit/switch/switch";
import { useModels } from "../../state/models/context";
import { useServerSync } from "../../sync/bundles/contexts";
import {
  SettingsEmpty,
  SettingsFilter,
  SettingsHeader,
  SettingsPage,
  SettingsSection,
} from "../blocks/blocks";
import { openProviderDialog } from "../providers/provider-dialog";
import { modelListRules, readableModels, referenceOf } from "./readable-models";
import "./models.css";

/** Which models the prompt's selector offers. */
export function SettingsModels() {
  const dialog = useDialog();
  const models = useModels();
  const { data } = useServerSync();
  const { t } = useLanguage();
  const [search, setSearch] = createSignal("");

  // The search is trimmed only for the filter; the field and the quoted text of the empty state
  // keep what was typed.
  const groups = createMemo(() =>
    groupItems(filterItems(readableModels(models.list()), search().trim(), modelListRules), {
      ...modelListRules,
      // Has to stand after the spread, which would otherwise put the plain rank order back. Ranks
      // 1 and 3 give -2 and settle the order; ranks 2 and 2 give 0, so the providers' names
      // decide.
      sortGroupsBy: (a, b) =>
        modelListRules.sortGroupsBy(a, b) || nameOf(a).localeCompare(nameOf(b)),
    }),
  );

  return (
    <SettingsPage>
      <SettingsHeader
        title={t("settings.models.title")}
        description={t("settings.models.description")}
      />
      <SettingsFilter
        label={t("dialog.model.search.placeholder")}
        value={search()}
        onChange={setSearch}
      />
      <For
        each={groups()}
        fallback={
          <Show
            when={data.ready}
            fallback={<SettingsEmpty title={t("common.loading") + t("common.loading.ellipsis")} />}
          >
            <SettingsEmpty
              title={t(
                models.list().length > 0
                  ? "dialog.model.empty"
                  : "settings.providers.connected.empty",
              )}
              description={search() && `"${search()}"`}
              action={
                <Show when={!search()}>
                  <TolvoButton size="small" onClick={() => openProviderDialog(dialog)}>
                    {t("command.provider.connect")}
                  </TolvoButton>
                </Show>
              }
            />
          </Show>
        }
      >
        {(group) => (
          <SettingsSection
            title={
              <span class="settings-models-provider">
                <ProviderIcon id={group.category} />
                {nameOf(group)}
              </span>
            }
          >
            <For each={group.items}>
              {(model) => (
                <SettingsRow title={model.name} description={model.id}>
                  <Switch
                    hideLabel
                    checked={models.visible(referenceOf(model))}
                    onChange={(shown) => models.setVisibility(referenceOf(model), shown)}
                  >
                    {model.name}
                  </Switch>
                </SettingsRow>
              )}
            </For>
          </SettingsSection>
        )}
      </For>
    </SettingsPage>
  );
}

/**
 * A group carries only the provider's id as its category, so the name is taken from its first
 * model; the others share that provider. A group without items gives an empty name.
 */
const nameOf = ({ items: [first] }: { items: ReturnType<typeof readableModels> }) =>
  first?.provider.name ?? "";

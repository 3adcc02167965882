/*
 * Lists the connected providers, then the popular ones not yet in use, and starts connecting or
 * disconnecting them. Both lists are derived from the shared provider state, the second by leaving
 * out whatever the first shows. Connecting is left to the provider dialogs, while disconnecting
 * happens here and takes one of two paths. Which path depends on whether the configuration holds a
 * full declaration of the provider, since such an entry is disabled rather than removed.
 */
import { createSignal, For, Show } from "solid-js";
import type { Provider } from "../../../platform/agent-server/client";
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { providerNoteKey } from "../../kit/icons/provider-notes";
import { TolvoProviderRowLead } from "../../kit/icons/provider-row-lead";
import { providerRank, useProviders } from "../../state/models/providers";
import { useServerSDK, useServerSync } from "../../sync/bundles/contexts";
import { SettingsEmpty, SettingsHeader, SettingsPage, SettingsSection } from "../blocks/blocks";
import { showRequestError } from "../notices";
import { isOwnProvider } from "./custom/validate";
import { providerDisconnected } from "./notices";
import { openProviderDialog } from "./provider-dialog";

/** Which AI providers the agent can use, and how to add or leave one. */
export function SettingsProviders() {
  const dialog = useDialog();
  const providers = useProviders();
  const sync = useServerSync();
  const { client } = useServerSDK();
  const { t } = useLanguage();
  // The id of the provider being disconnected, whose button is disabled meanwhile; undefined when
  // there is none.
  const [leaving, setLeaving] = createSignal<string>();

  // The provider "ferrolin" is listed only if it is also among the paid ones; the others need only
  // be connected.
  const connected = () => {
    const paid = new Set(providers.paid().map(([id]) => id));
    return providers.connected().filter(({ id }) => id !== "ferrolin" || paid.has(id));
  };
  // Built on connected() and not on the raw list, so a "ferrolin" hidden above can still be
  // offered here. The filter returns a new array, so sorting doesn't reorder the shared one.
  const popular = () => {
    const used = new Set(connected().map(({ id }) => id));
    return providers
      .popular()
      .filter(({ id }) => !used.has(id))
      .sort((a, b) => providerRank(a.id) - providerRank(b.id));
  };

  function describe({ source }: Provider): string {
    switch (source) {
      case "env":
        return t("settings.providers.connected.environmentDescription");
      case "api":
        return "Connecté via authentification locale.";
      case "config":
        return "Déclaré dans la configuration du serveur.";
      case "custom":
        return t("settings.providers.custom.description");
      default:
        return "Fournisseur disponible pour les modèles.";
    }
  }

  // Success is announced only after the last server call of the chosen path; an error in between
  // shows a notice instead.
  async function disconnect({ id: providerID, name }: Provider) {
    setLeaving(providerID);
    try {
      // A self-declared provider would still be in the configuration without its key, and may
      // never have had one. It is therefore switched off by its id, and failing to remove a key
      // doesn't stop that.
      if (isOwnProvider(sync.data.config.provider?.[providerID])) {
        // Its entry stays in the configuration, for the day when it is connected again.
        await client.auth.remove({ providerID }).catch(() => {});
        // The set keeps an id from being listed twice and copes with a missing list: undefined
        // becomes ["atelier"], and ["a"] becomes ["a", "atelier"].
        const disabled = new Set(sync.data.config.disabled_providers).add(providerID);
        await sync.updateConfig({ disabled_providers: [...disabled] });
      } else {
        // Here the credential is all there is to take away, so a failure counts and goes to the
        // catch. The dispose call waits until the removal has succeeded.
        await client.auth.remove({ providerID });
        await client.global.dispose();
      }
      providerDisconnected(t, name);
    } catch (error) {
      showRequestError(t, error);
    } finally {
      // Also after an error, so that the button can be tried again.
      setLeaving(undefined);
    }
  }

  // Takes its action as a property because both the popular rows and the custom one use it, each
  // opening a different view.
  const ConnectButton = (props: { onClick: () => void }) => (
    <div class="tolvo-canon-fieldrow-control">
      <TolvoButton onClick={() => props.onClick()}>
        <OutlineIcon name="plus" />
        {t("common.connect")}
      </TolvoButton>
    </div>
  );

  return (
    <SettingsPage>
      <SettingsHeader
        title={t("settings.providers.title")}
        description={t("settings.providers.description")}
      />
      <SettingsSection title={t("settings.providers.section.connected")}>
        <For
          each={connected()}
          fallback={
            <SettingsEmpty
              title={
                sync.data.ready
                  ? t("settings.providers.connected.empty")
                  : t("common.loading") + t("common.loading.ellipsis")
              }
            />
          }
        >
          {(provider) => (
            <div class="tolvo-canon-fieldrow">
              <TolvoProviderRowLead
                id={provider.id}
                name={provider.name}
                description={describe(provider)}
              />
              <Show when={provider.source !== "env"}>
                <div class="tolvo-canon-fieldrow-control">
                  <TolvoButton
                    variant="ghost"
                    disabled={leaving() === provider.id}
                    onClick={() => void disconnect(provider)}
                  >
                    {t("common.disconnect")}
                  </TolvoButton>
                </div>
              </Show>
            </div>
          )}
        </For>
      </SettingsSection>
      <SettingsSection title={t("settings.providers.section.popular")}>
        <For each={popular()}>
          {({ id, name }) => {
            // Not every provider has a note; those without one get a general sentence.
            const note = providerNoteKey(id);
            return (
              <div class="tolvo-canon-fieldrow">
                <TolvoProviderRowLead
                  id={id}
                  name={name}
                  description={
                    note ? t(note) : "Fournisseur disponible pour connecter des modèles."
                  }
                />
                <ConnectButton
                  onClick={() => openProviderDialog(dialog, { kind: "connect", provider: id })}
                />
              </div>
            );
          }}
        </For>
        <div class="tolvo-canon-fieldrow">
          <TolvoProviderRowLead
            id="synthetic"
            name={t("provider.custom.title")}
            description={t("settings.providers.custom.description")}
          />
          <ConnectButton
            onClick={() => openProviderDialog(dialog, { kind: "custom", back: "close" })}
          />
        </div>
      </SettingsSection>
      <TolvoButton variant="ghost" onClick={() => openProviderDialog(dialog)}>
        {t("dialog.provider.viewAll")}
      </TolvoButton>
    </SettingsPage>
  );
}

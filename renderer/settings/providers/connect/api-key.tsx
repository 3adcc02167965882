/*
 * Takes a provider's key through an answer form, below a text that depends on the provider and a
 * link where keyPages has one. The form hands its trimmed answer to store, which saves a key or,
 * for an empty answer, takes the provider off the disabled list. An empty answer gets that far
 * only for a provider of the user's own, as the form refuses it elsewhere.
 */
import { Show } from "solid-js";
import { keyPages } from "../../../../bridge/addresses";
import { useLanguage } from "../../../foundation/language/context";
import { Link } from "../../../kit/link/link";
import { useServerSDK, useServerSync } from "../../../sync/bundles/contexts";
import { isOwnProvider } from "../custom/validate";
import { AnswerForm } from "./answer-form";

/** Takes the provider's key; the agent server keeps it under the user's protection. */
export function ApiKeyView(props: {
  provider: string;
  name: string;
  onStored: () => Promise<void>;
}) {
  const { t } = useLanguage();
  const { client } = useServerSDK();
  const sync = useServerSync();
  const isOwn = () => isOwnProvider(sync.data.config.provider?.[props.provider]);

  async function store(key: string) {
    const { provider: providerID } = props;
    if (key) await client.auth.set({ providerID, auth: { type: "api", key } });
    else {
      // The whole list is sent, less this provider: ["b", "atelier"] becomes ["b"] for "atelier".
      // A config without the list counts as an empty one.
      const disabled = sync.data.config.disabled_providers ?? [];
      await sync.updateConfig({ disabled_providers: disabled.filter((id) => id !== providerID) });
    }
    // Not reached when the call above fails; the error goes to the form, which shows it and keeps
    // the text.
    await props.onStored();
  }

  return (
    <>
      <Show
        when={props.provider === "ferrolin"}
        fallback={
          <p>
            {isOwn()
              ? t("provider.custom.field.apiKey.description")
              : t("provider.connect.apiKey.description", { provider: props.name })}
          </p>
        }
      >
        <p>{t("provider.connect.ferrolinKyt.line1")}</p>
        <p>{t("provider.connect.ferrolinKyt.line2")}</p>
      </Show>
      <Show when={keyPages[props.provider]}>
        {(page) => (
          <p>
            {t("provider.connect.ferrolinKyt.visit.prefix")}
            <Link href={page()}>{t("provider.connect.ferrolinKyt.visit.link")}</Link>
            {t("provider.connect.ferrolinKyt.visit.suffix")}
          </p>
        )}
      </Show>
      <AnswerForm
        name="apiKey"
        isSecret
        label={t("provider.connect.apiKey.label", { provider: props.name })}
        placeholder={t("provider.connect.apiKey.placeholder")}
        required={isOwn() ? undefined : t("provider.connect.apiKey.required")}
        refused={t("common.requestFailed")}
        send={store}
      />
    </>
  );
}

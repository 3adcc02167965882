/*
 * Carries a begun sign-in to its end, in one of two ways. With "auto", one callback request goes
 * out on mount and its answer marks the end, while a confirmation code and a spinner are shown.
 * With "code", the user types the code into a form, where a refusal is shown and can be corrected.
 * Both ways end in onDone; only "auto" uses isWanted and onFailed.
 */
import { onMount, Show } from "solid-js";
import { useLanguage } from "../../../foundation/language/context";
import { Link } from "../../../kit/link/link";
import { Spinner } from "../../../kit/spinner/spinner";
import { TextField } from "../../../kit/text-field/text-field";
import { useServerSDK } from "../../../sync/bundles/contexts";
import { AnswerForm } from "./answer-form";
import { type Authorization, confirmationCode } from "./sign-in";

interface BrowserViewProps {
  provider: string;
  name: string;
  /**
   * Position in the provider's full list of methods; it is sent to the server as the method, so it
   * must not come from a filtered list.
   */
  index: number;
  label: string;
  authorization: Authorization;
  /** False once the user went back or chose another method. */
  isWanted: () => boolean;
  onDone: () => Promise<void>;
  onFailed: (error: unknown) => void;
}

/** The user signs in on the provider's page; a code comes back by hand, or the end by itself. */
export function BrowserView(props: BrowserViewProps) {
  const { t } = useLanguage();
  const { client } = useServerSDK();
  const kind = () => props.authorization.method;
  const request = () => ({ providerID: props.provider, method: props.index });

  onMount(async () => {
    if (kind() !== "auto") return;
    // Taken before the wait on purpose. Solid evaluates a prop's expression whenever it is read,
    // and the parent's builds a check around the turn of that moment; read after the wait, it
    // would compare the new turn with itself and agree.
    const { isWanted } = props;
    try {
      await client.provider.oauth.callback(request());
      if (isWanted()) await props.onDone();
    } catch (error) {
      if (isWanted()) props.onFailed(error);
    }
  });

  return (
    <>
      <p>
        {t(`provider.connect.oauth.${kind()}.visit.prefix`)}
        <Link href={props.authorization.url}>
          {t(`provider.connect.oauth.${kind()}.visit.link`)}
        </Link>
        {t(`provider.connect.oauth.${kind()}.visit.suffix`, { provider: props.name })}
      </p>
      <Show
        when={kind() === "code"}
        fallback={
          <>
            <TextField
              class="connect-provider-code"
              label={t("provider.connect.oauth.auto.confirmationCode")}
              value={confirmationCode(props.authorization.instructions)}
              readOnly
              copyable
            />
            <p class="connect-provider-status">
              <Spinner />
              {t("provider.connect.status.waiting")}
            </p>
          </>
        }
      >
        <AnswerForm
          name="code"
          label={t("provider.connect.oauth.code.label", { method: props.label })}
          placeholder={t("provider.connect.oauth.code.placeholder")}
          required={t("provider.connect.oauth.code.required")}
          refused={t("provider.connect.oauth.code.invalid")}
          send={async (code) => {
            // A rejection here ends up in the form as its error, so onDone runs only for an
            // accepted code.
            await client.provider.oauth.callback({ ...request(), code });
            await props.onDone();
          }}
        />
      </Show>
    </>
  );
}

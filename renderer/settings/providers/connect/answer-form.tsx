import { createSignal, onMount } from "solid-js";
import { useLanguage } from "../../../foundation/language/context";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { TextField } from "../../../kit/text-field/text-field";
import { signInError } from "./sign-in";

/** One field and the button that sends it. What was typed stays when the server refuses it. */
export function AnswerForm(props: {
  name: string;
  label: string;
  placeholder?: string | undefined;
  isSecret?: boolean;
  /** Told about an empty answer; unset where that is one too. */
  required: string | undefined;
  /** Told about a refusal without words of its own. */
  refused: string;
  send: (text: string) => Promise<void>;
}) {
  const { t } = useLanguage();
  const [text, setText] = createSignal("");
  const [error, setError] = createSignal<string>();
  const [sending, setSending] = createSignal(false);
  let field: HTMLInputElement | undefined;
  // The dialog is often open by the time that something is asked.
  onMount(() => field?.focus());

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    if (sending()) return;
    // Keys and codes are pasted, often with a blank beside them.
    const answer = text().trim();
    if (!answer && props.required) {
      setError(props.required);
      return;
    }
    setError(undefined);
    setSending(true);
    try {
      await props.send(answer);
    } catch (failure) {
      setError(signInError(failure, props.refused));
    } finally {
      setSending(false);
    }
  }

  return (
    <form class="connect-provider-form" onSubmit={submit}>
      <TextField
        ref={(element: HTMLInputElement) => {
          field = element;
        }}
        name={props.name}
        type={props.isSecret ? "password" : "text"}
        autocomplete="off"
        autofocus
        label={props.label}
        placeholder={props.placeholder}
        value={text()}
        error={error()}
        validationState={error() ? "invalid" : "valid"}
        onChange={setText}
      />
      <TolvoButton type="submit" variant="primary" size="large" disabled={sending()}>
        {t("common.continue")}
      </TolvoButton>
    </form>
  );
}

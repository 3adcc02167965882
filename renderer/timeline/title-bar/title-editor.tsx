import { createSignal, onMount } from "solid-js";
import type { Session } from "../../../platform/agent-server/client";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { InlineInput } from "../../kit/text-field/inline-input";
import { isWindowLeft } from "../../kit/text-field/window-left";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { errorMessage } from "../../sync/requests/server-error";
import { mergeSession } from "../../sync/stores/session-list";

interface TitleEditorProps {
  session: Session;
  title: string;
  onClose: () => void;
}

/** Renames a session where its title stands: Enter keeps the new name, everything else the old one. */
export function TitleEditor(props: TitleEditorProps) {
  const { t } = useLanguage();
  const { client } = useSDK();
  const sync = useSync();
  const [isSaving, setSaving] = createSignal(false);
  // The agent may name the session meanwhile: what one types stays.
  const shown = props.title;
  let field: HTMLInputElement | undefined;
  onMount(() => {
    field?.focus();
    field?.select();
  });

  async function save(title: string) {
    if (!title || title === props.title) {
      props.onClose();
      return;
    }
    setSaving(true);
    try {
      const { data } = await client.session.update({ sessionID: props.session.id, title });
      mergeSession({ store: sync.data, setStore: sync.set }, data);
      props.onClose();
    } catch (error) {
      const description = errorMessage(error, t("common.requestFailed"), t);
      tellFailure(description, t("common.requestFailed"));
      setSaving(false);
      field?.focus();
    }
  }

  function onKeyDown(event: KeyboardEvent & { currentTarget: HTMLInputElement }) {
    event.stopPropagation();
    if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    if (event.key === "Enter") void save(event.currentTarget.value.trim());
    else props.onClose();
  }

  return (
    <InlineInput
      ref={field}
      data-slot="session-title-child"
      aria-label={t("common.rename")}
      value={shown}
      disabled={isSaving()}
      onKeyDown={onKeyDown}
      onBlur={(event) => isWindowLeft(event) || isSaving() || props.onClose()}
    />
  );
}

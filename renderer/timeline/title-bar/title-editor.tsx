/*
 * Puts an input in the place of the title and sends the new name to the server. Enter and leaving
 * the field both go through save, except for a blur that isWindowLeft picks out; Escape goes
 * straight to close. Two flags keep these paths apart: one blocks a second request while the first
 * is under way, the other blocks whatever arrives after closing.
 */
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

/** Renames a session where its title stands: only Escape drops the new name. */
export function TitleEditor(props: TitleEditorProps) {
  const { t } = useLanguage();
  const { client } = useSDK();
  const sync = useSync();
  const [isSaving, setSaving] = createSignal(false);
  // Read once, so the new name goes to the session the editor was opened for, even if the props
  // change before it is saved.
  const { id: sessionID } = props.session;
  // The agent may name the session meanwhile: what one types stays.
  const shown = props.title;
  let field: HTMLInputElement | undefined;
  onMount(() => {
    field?.focus();
    field?.select();
  });

  let isOver = false;
  function close() {
    // The field loses the focus once more as it goes.
    isOver = true;
    props.onClose();
  }

  async function save(text: string) {
    const title = text.trim();
    // Enter disables the field, which can bring a blur while the request is still running; without
    // this check the same name could be sent twice.
    if (isOver || isSaving()) return;
    // Nothing is sent for a blank or unchanged name. With "Plan" shown, typing " Plan " is trimmed
    // to the same title and merely closes the editor.
    if (!title || title === shown) return close();
    setSaving(true);
    try {
      const { data } = await client.session.update({ sessionID, title });
      // The answer goes into the local store before closing, so the heading that comes back
      // already has the new title.
      mergeSession({ store: sync.data, setStore: sync.set }, data);
      close();
    } catch (error) {
      const description = errorMessage(error, t("common.requestFailed"), t);
      tellFailure(description, t("common.requestFailed"));
      // Only a failure frees the field again, for another try with the text still in it. After a
      // success the editor is gone.
      setSaving(false);
    }
  }

  function onKeyDown(event: KeyboardEvent & { currentTarget: HTMLInputElement }) {
    // Comes before the filter below, so that ordinary typing is also kept from key handlers
    // further up.
    event.stopPropagation();
    // An Enter pressed during composition belongs to the input method, which uses it to accept
    // characters, and must not save.
    if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    if (event.key === "Enter") void save(event.currentTarget.value);
    else close();
  }

  return (
    <InlineInput
      ref={field}
      data-slot="session-title-child"
      aria-label={t("common.rename")}
      value={shown}
      disabled={isSaving()}
      onKeyDown={onKeyDown}
      onBlur={(event) => isWindowLeft(event) || void save(event.currentTarget.value)}
    />
  );
}

import { createUniqueId, For, Show, splitProps } from "solid-js";
import { RequiredMark } from "../../kit/section/section";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import { withHyphens } from "../../tables/long-words";
import "./entity-form.css";
import { FieldControl, type FieldControlProps } from "./field-control";

interface FieldRowProps extends Omit<FieldControlProps, "labelledBy" | "name"> {
  /** What is wrong with the value; an empty one only marks it, for what was said above already. */
  readonly messages?: readonly string[] | undefined;
  /** What the value means, or is asked for. */
  readonly note?: string | undefined;
}

/** A field with its name; several stand in one `tolvo-canon-fieldrows`. */
export function FieldRow(props: FieldRowProps) {
  const titleId = createUniqueId();
  const [own, control] = splitProps(props, ["messages", "note"]);
  const tone = () => props.tone ?? (own.messages?.length ? "critical" : undefined);
  const title = () => (
    <>
      <span class="field-row-name" data-tone={tone()}>
        {withHyphens(props.field.label)}
      </span>
      <Show when={props.field.required}>
        <RequiredMark />
      </Show>
    </>
  );
  return (
    <SettingsRow title={title()} titleId={titleId}>
      <FieldControl {...control} labelledBy={titleId} tone={tone()} />
      <Show when={own.note}>{(note) => <span class="tolvo-canon-message">{note()}</span>}</Show>
      <For each={own.messages?.filter(Boolean)}>
        {(message) => (
          <span class="tolvo-canon-message" data-tone="critical">
            {message}
          </span>
        )}
      </For>
    </SettingsRow>
  );
}

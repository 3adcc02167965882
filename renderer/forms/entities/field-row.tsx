import { createUniqueId, For, Show, splitProps } from "solid-js";
import { RequiredMark } from "../../kit/section/section";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import "./entity-form.css";
import { FieldControl, type FieldControlProps } from "./field-control";

interface FieldRowProps extends Omit<FieldControlProps, "labelledBy" | "name"> {
  /** What is wrong with the value; an empty one only marks it, for what was said above already. */
  readonly messages?: readonly string[] | undefined;
}

/** A field with its name; several stand in one `tolvo-canon-fieldrows`. */
export function FieldRow(props: FieldRowProps) {
  const titleId = createUniqueId();
  const [own, control] = splitProps(props, ["messages"]);
  const tone = () => props.tone ?? (own.messages?.length ? "critical" : undefined);
  const title = () => (
    <>
      <span class="field-row-name" data-tone={tone()}>
        {props.field.label}
      </span>
      <Show when={props.field.required}>
        <RequiredMark />
      </Show>
    </>
  );
  return (
    <SettingsRow title={title()} titleId={titleId}>
      <FieldControl {...control} labelledBy={titleId} tone={tone()} />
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

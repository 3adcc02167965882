import { createUniqueId, type JSX, type ParentProps, Show } from "solid-js";
import { firstFocusable } from "../focusable";
import { Select } from "../select/select";

interface SettingsRowProps extends ParentProps {
  title: JSX.Element;
  /** The id of the title, for a control that is named by it. */
  titleId?: string | undefined;
  description?: JSX.Element;
}

/** As browsers do for a label: a switch turns, and a field is entered. */
function useName(control: HTMLElement | undefined) {
  control?.focus();
  if (control instanceof HTMLInputElement && control.type === "checkbox") control.click();
}

/** A name, what it means, and the control that sets it. */
export function SettingsRow(props: SettingsRowProps) {
  const hasDescription = () => props.description !== undefined && props.description !== "";
  let control!: HTMLDivElement;
  return (
    <div class="tolvo-canon-fieldrow">
      <div class="tolvo-canon-fieldrow-text">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: keys reach the control itself */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: keys reach the control itself */}
        <span
          id={props.titleId}
          class="tolvo-canon-fieldrow-label"
          onClick={() => useName(firstFocusable(control))}
        >
          {props.title}
        </span>
        <Show when={hasDescription()}>
          <span class="tolvo-canon-fieldrow-desc">{props.description}</span>
        </Show>
      </div>
      <div ref={control} class="tolvo-canon-fieldrow-control">
        {props.children}
      </div>
    </div>
  );
}

interface Choice<Value extends string> {
  value: Value;
  label: string;
}

interface SettingsSelectRowProps<Value extends string> {
  title: JSX.Element;
  description?: JSX.Element;
  options: readonly Choice<Value>[];
  current?: Value | undefined;
  /** Hears of real changes only. */
  onSelect: (value: Value) => void;
  placeholder?: string | undefined;
  disabled?: boolean | undefined;
}

export function SettingsSelectRow<Value extends string>(props: SettingsSelectRowProps<Value>) {
  const titleId = createUniqueId();

  function select(choice: Choice<Value> | undefined) {
    if (props.disabled || !choice || choice.value === props.current) return;
    props.onSelect(choice.value);
  }
  return (
    <SettingsRow title={props.title} titleId={titleId} description={props.description}>
      <Select
        options={props.options}
        current={props.options.find(({ value }) => value === props.current)}
        value={({ value }) => value}
        label={({ label }) => label}
        onSelect={select}
        placeholder={props.placeholder}
        disabled={props.disabled}
        variant="secondary"
        size="small"
        triggerVariant="settings"
        triggerProps={{ "aria-labelledby": titleId }}
      />
    </SettingsRow>
  );
}

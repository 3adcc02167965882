import { Match, Show, Switch } from "solid-js";
import { classNames } from "../../kit/classes";
import { isEnter } from "../../kit/list/filtered-list";
import { TolvoNumberInput } from "../../kit/text-field/tolvo-text-input";
import { TolvoDateInput } from "../date-field/date-input";

interface FilterInputProps {
  /** Plain text when nothing is said. */
  kind?: "date" | "number" | undefined;
  value: string;
  /** Told the text, or the ISO day of a date. */
  onInput: (text: string) => void;
  placeholder?: string | undefined;
  /** What assistive technology calls a field that has only a placeholder. */
  label?: string | undefined;
  min?: string | number | undefined;
  max?: string | undefined;
  /** Of a text. */
  onEnter?: (() => void) | undefined;
}

export function FilterInput(props: FilterInputProps) {
  /** Leaving a date field tells its day once more. */
  const change = (day: string) => day !== props.value && props.onInput(day);
  return (
    <Switch
      fallback={
        <input
          type="text"
          class="tolvo-canon-textfield tolvo-table-filter-input"
          placeholder={props.placeholder}
          aria-label={props.label ?? props.placeholder}
          value={props.value}
          onInput={(event) => props.onInput(event.currentTarget.value)}
          onKeyDown={(event) => isEnter(event) && !event.repeat && props.onEnter?.()}
        />
      }
    >
      <Match when={props.kind === "date"}>
        <TolvoDateInput
          density="compact"
          placeholder={props.placeholder}
          aria-label={props.label}
          value={props.value}
          min={typeof props.min === "string" ? props.min : undefined}
          max={props.max}
          // Whoever empties it to type another day would otherwise find the data's own day there.
          onValueChange={(day) => day && change(day)}
          onCommit={change}
        />
      </Match>
      <Match when={props.kind === "number"}>
        <TolvoNumberInput
          density="compact"
          class="tolvo-table-filter-input"
          placeholder={props.placeholder}
          aria-label={props.label ?? props.placeholder}
          min={props.min}
          value={props.value}
          onInput={(event) => props.onInput(event.currentTarget.value)}
        />
      </Match>
    </Switch>
  );
}

interface FilterCheckboxProps {
  checked: boolean;
  /** Some of what it stands for is chosen. */
  indeterminate?: boolean | undefined;
  label: string;
  count?: number | undefined;
  class?: string | undefined;
  onClick: () => void;
}

export function FilterCheckbox(props: FilterCheckboxProps) {
  const isPartial = () => !props.checked && Boolean(props.indeterminate);
  return (
    // biome-ignore lint/a11y/useSemanticElements: the whole row is pressed, its count included
    <button
      type="button"
      role="checkbox"
      aria-checked={isPartial() ? "mixed" : props.checked}
      class={classNames("tolvo-table-filter-choice", props.class)}
      title={props.label}
      onClick={() => props.onClick()}
    >
      <span
        class="tolvo-table-filter-box"
        data-checked={props.checked ? "" : undefined}
        data-indeterminate={isPartial() ? "" : undefined}
      >
        <svg viewBox="0 0 16 16" fill="none" aria-hidden="true">
          <path d={isPartial() ? "M4 8h8" : "m3.5 8.5 3 3 6-7"} stroke="currentColor" />
        </svg>
      </span>
      <span class="tolvo-table-filter-label">{props.label}</span>
      <Show when={props.count !== undefined}>
        <span class="tolvo-table-filter-count">{props.count}</span>
      </Show>
    </button>
  );
}

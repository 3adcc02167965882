/*
 * Draws a native select whose first entry, a dash, stands for no choice, and hands each change to
 * its owner as a value or as the empty one.
 */
import { For } from "solid-js";
import type { Tone } from "../tone";
import "./section.css";

/**
 * The browser reports a choice as text, so the empty entry needs a text that no option has as its
 * value.
 */
const EMPTY_STATIC_SELECT_VALUE = "__tolvo_empty_static_select__";

interface StaticSelectControlProps {
  options: readonly { value: string; label: string }[];
  /** Compared with the options as text. */
  value?: string | number | null | undefined;
  onChange: (value: string | null) => void;
  /** Told for the empty choice. */
  emptyValue?: string | undefined;
  tone?: Tone | undefined;
  "aria-label"?: string | undefined;
}

/** The system's own list of choices, with an empty one before them. */
export function StaticSelectControl(props: StaticSelectControlProps) {
  // With 20 as the value, String gives "20" and the option "20" is found. Null counts as ""; a
  // value without an option leaves the dash selected.
  const current = () => props.options.find(({ value }) => value === String(props.value ?? ""));
  return (
    <select
      class="tolvo-canon-select tolvo-section-select"
      aria-label={props["aria-label"]}
      data-empty={current() ? undefined : "true"}
      data-tone={props.tone}
      onChange={({ currentTarget: { value } }) =>
        props.onChange(value === EMPTY_STATIC_SELECT_VALUE ? (props.emptyValue ?? null) : value)
      }
    >
      <option value={EMPTY_STATIC_SELECT_VALUE} selected={!current()}>
        —
      </option>
      <For each={props.options}>
        {(option) => (
          <option value={option.value} selected={option === current()}>
            {option.label}
          </option>
        )}
      </For>
    </select>
  );
}

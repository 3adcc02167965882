/*
 * Lays out Kobalte's checkbox: the input, the box with its mark, then the texts beside it. State
 * and the links between input and texts are Kobalte's work, fed through `rest`; the tone, the
 * classes and the choice of the mark are added here.
 */
import * as KitCheckbox from "@kobalte/core/checkbox";
import { type JSX, Show, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import type { Tone } from "../tone";
import "./checkbox.css";

/**
 * Kobalte's own children may be a function of the state; here they are the label, hence the
 * `Omit`.
 */
interface CheckboxProps extends Omit<KitCheckbox.CheckboxRootProps<HTMLDivElement>, "children"> {
  /** The label. */
  children?: JSX.Element;
  /** Keeps the label for assistive technology alone. */
  hideLabel?: boolean | undefined;
  description?: JSX.Element;
  /** Stands in the box in place of the check mark. */
  icon?: JSX.Element;
  tone?: Tone | undefined;
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

/**
 * Paths in a view box of 16 by 16: a tick, and a level line from x 4 to x 12 at half height.
 */
const marks = { checked: "m3.5 8.5 3 3 6-7", indeterminate: "M4 8h8" };

export function Checkbox(props: CheckboxProps) {
  const [local, rest] = splitProps(props, [
    "children",
    "hideLabel",
    "description",
    "icon",
    "tone",
    "class",
    "classList",
  ]);
  // Indeterminate is asked first, for a box may be checked as well. It is read from `rest` because
  // Kobalte needs it too.
  const mark = () => (rest.indeterminate ? marks.indeterminate : marks.checked);
  // `forceMount` keeps the mark in the document in every state, so hiding it is left to styles.
  // Label and description are mounted only when given.
  return (
    <KitCheckbox.Root
      {...rest}
      data-component="checkbox"
      data-tone={local.tone}
      classList={mergedClasses(local)}
    >
      <KitCheckbox.Input data-slot="checkbox-checkbox-input" />
      <KitCheckbox.Control data-slot="checkbox-checkbox-control">
        <KitCheckbox.Indicator forceMount data-slot="checkbox-checkbox-indicator">
          <Show
            when={local.icon}
            fallback={
              <svg viewBox="0 0 16 16" fill="none" aria-hidden="true">
                <path
                  d={mark()}
                  stroke="currentColor"
                  stroke-width="1.75"
                  stroke-linecap="square"
                />
              </svg>
            }
          >
            {local.icon}
          </Show>
        </KitCheckbox.Indicator>
      </KitCheckbox.Control>
      <div>
        <Show when={local.children}>
          <KitCheckbox.Label
            data-slot="checkbox-checkbox-label"
            classList={{ "sr-only": local.hideLabel }}
          >
            {local.children}
          </KitCheckbox.Label>
        </Show>
        <Show when={local.description}>
          <KitCheckbox.Description data-slot="checkbox-checkbox-description">
            {local.description}
          </KitCheckbox.Description>
        </Show>
        <KitCheckbox.ErrorMessage data-slot="checkbox-checkbox-error" />
      </div>
    </KitCheckbox.Root>
  );
}

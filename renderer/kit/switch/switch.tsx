/*
 * Builds a switch from Kobalte's parts and places an optional label and description around them.
 * Whatever the caller passes beyond the five names split off below goes unchanged to the root, so
 * the checked state and its change handler are Kobalte's business; this component keeps no state
 * of its own.
 */
import * as KitSwitch from "@kobalte/core/switch";
import { type JSX, Show, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./switch.css";

interface SwitchProps extends Omit<KitSwitch.SwitchRootProps<HTMLDivElement>, "children"> {
  /** The label. */
  children?: JSX.Element;
  /** Keeps the label for assistive technology alone. */
  hideLabel?: boolean | undefined;
  description?: JSX.Element;
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

export function Switch(props: SwitchProps) {
  // `splitProps` keeps both halves reactive, which plain destructuring would not. `class` and
  // `classList` are taken out of `rest` because `mergedClasses` joins them into the one
  // `classList` of the root.
  const [local, rest] = splitProps(props, [
    "children",
    "hideLabel",
    "description",
    "class",
    "classList",
  ]);
  return (
    <KitSwitch.Root {...rest} data-component="switch" classList={mergedClasses(local)}>
      <KitSwitch.Input data-slot="switch-input" />
      <Show when={local.children}>
        <KitSwitch.Label data-slot="switch-label" classList={{ "sr-only": local.hideLabel }}>
          {local.children}
        </KitSwitch.Label>
      </Show>
      <Show when={local.description}>
        <KitSwitch.Description data-slot="switch-description">
          {local.description}
        </KitSwitch.Description>
      </Show>
      <KitSwitch.ErrorMessage data-slot="switch-error" />
      <KitSwitch.Control data-slot="switch-control">
        <KitSwitch.Thumb data-slot="switch-thumb" />
      </KitSwitch.Control>
    </KitSwitch.Root>
  );
}

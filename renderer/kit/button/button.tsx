/*
 * Wraps Kobalte's button and tells its look through data attributes. These stand after the
 * caller's props and win over them, while handlers and `disabled` pass straight through. The icon
 * is small whatever the button's size.
 */
import * as KitButton from "@kobalte/core/button";
import { type ComponentProps, Show, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import { Icon, type IconName } from "../icons/icon";
import type { Tone } from "../tone";
import "./button.css";

export interface ButtonProps extends ComponentProps<"button"> {
  variant?: "primary" | "secondary" | "ghost" | "destructive" | undefined;
  size?: "small" | "normal" | "large" | undefined;
  icon?: IconName | undefined;
  tone?: Tone | undefined;
}

export function Button(props: ButtonProps) {
  const [local, rest] = splitProps(props, [
    "variant",
    "size",
    "icon",
    "tone",
    "class",
    "classList",
    "children",
  ]);
  // No `type` is set here: it is the caller's, or else Kobalte's default, `button`.
  return (
    <KitButton.Root
      {...rest}
      data-component="button"
      data-size={local.size ?? "normal"}
      data-variant={local.variant ?? "secondary"}
      data-tone={local.tone}
      data-icon={local.icon}
      classList={mergedClasses(local)}
    >
      <Show when={local.icon}>{(name) => <Icon name={name()} size="small" />}</Show>
      {local.children}
    </KitButton.Root>
  );
}

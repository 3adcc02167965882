/*
 * Draws a Kobalte button around one named icon, with no room for children. Its data attributes
 * stand after the caller's props and win over them; `aria-label` and handlers travel in `rest`.
 */
import * as KitButton from "@kobalte/core/button";
import { type ComponentProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import { Icon, type IconName, type IconProps } from "../icons/icon";
import "./icon-button.css";

export interface IconButtonProps extends Omit<ComponentProps<"button">, "children"> {
  icon: IconName;
  variant?: "primary" | "secondary" | "ghost" | undefined;
  size?: "small" | "normal" | "large" | undefined;
  /**
   * Unset, it follows `size`: normal in a large button, small in the others.
   */
  iconSize?: IconProps["size"];
}

/** Needs an `aria-label`. */
export function IconButton(props: IconButtonProps) {
  const [local, rest] = splitProps(props, [
    "icon",
    "variant",
    "size",
    "iconSize",
    "class",
    "classList",
  ]);
  return (
    <KitButton.Root
      {...rest}
      data-component="icon-button"
      data-icon={local.icon}
      data-size={local.size ?? "normal"}
      data-variant={local.variant ?? "secondary"}
      classList={mergedClasses(local)}
    >
      <Icon
        name={local.icon}
        size={local.iconSize ?? (local.size === "large" ? "normal" : "small")}
      />
    </KitButton.Root>
  );
}

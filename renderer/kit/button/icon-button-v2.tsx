import * as KitButton from "@kobalte/core/button";
import { type ComponentProps, type JSX, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./icon-button-v2.css";

export interface IconButtonV2Props extends Omit<ComponentProps<"button">, "children"> {
  icon: JSX.Element;
  variant?: "neutral" | "contrast" | "ghost" | "ghost-muted" | undefined;
  size?: "small" | "normal" | "large" | undefined;
  /** Forces a look, such as that of a toggle that is on. */
  state?: "hover" | "pressed" | "focus" | "disabled" | undefined;
}

/** The icon button of the title bar; needs an `aria-label`. */
export function IconButtonV2(props: IconButtonV2Props) {
  const [local, rest] = splitProps(props, [
    "icon",
    "variant",
    "size",
    "state",
    "class",
    "classList",
  ]);
  return (
    <KitButton.Root
      {...rest}
      data-component="icon-button-v2"
      data-size={local.size ?? "normal"}
      data-variant={local.variant ?? "neutral"}
      data-state={local.state}
      classList={mergedClasses(local)}
    >
      {local.icon}
    </KitButton.Root>
  );
}

/*
 * Draws a native button with the class `tolvo-canon-btn`, its look told through data attributes
 * and its icon taken from a short list of its own names.
 */
import { type ComponentProps, Show, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import { Icon, type IconName } from "../icons/icon";
import type { Tone } from "../tone";

/**
 * The keys are what `icon` accepts, so a new row offers a new icon; `satisfies` refuses a target
 * that is no icon name.
 */
const TOLVO_BUTTON_ICONS = {
  "plus-small": "plus",
  reset: "rotate-ccw",
  copy: "copy",
  download: "download",
} as const satisfies Record<string, IconName>;

export interface TolvoButtonProps extends ComponentProps<"button"> {
  variant?: "primary" | "secondary" | "ghost" | "destructive" | undefined;
  /**
   * Small is written as `compact`; normal and large both leave the attribute out.
   */
  size?: "small" | "normal" | "large" | undefined;
  icon?: keyof typeof TOLVO_BUTTON_ICONS | undefined;
  tone?: Tone | undefined;
}

/** The button of the product's own screens. */
export function TolvoButton(props: TolvoButtonProps) {
  const [local, rest] = splitProps(props, [
    "variant",
    "size",
    "icon",
    "tone",
    "class",
    "classList",
    "children",
  ]);
  // `type` stands before the spread, so a caller may still ask for `submit`.
  return (
    <button
      type="button"
      {...rest}
      classList={mergedClasses(local, "tolvo-canon-btn")}
      data-variant={local.variant ?? "secondary"}
      data-size={local.size === "small" ? "compact" : undefined}
      data-tone={local.tone}
    >
      <Show when={local.icon && TOLVO_BUTTON_ICONS[local.icon]}>
        {(name) => <Icon name={name()} size="small" />}
      </Show>
      {local.children}
    </button>
  );
}

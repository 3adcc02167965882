/*
 * Draws a native button around one outline icon; as it has no text, its type demands an
 * `aria-label`.
 */
import { type ComponentProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import { OutlineIcon } from "../icons/outline-icon";
import type { OutlineIconName } from "../icons/outline-icons";

export interface TolvoIconButtonProps extends Omit<ComponentProps<"button">, "children"> {
  icon: OutlineIconName;
  /** In pixels. */
  iconSize?: number | undefined;
  "aria-label": string;
}

/** An icon alone, without a ground: for heads, rows and menus. */
export function TolvoIconButton(props: TolvoIconButtonProps) {
  const [local, rest] = splitProps(props, ["icon", "iconSize", "class", "classList"]);
  // `type` and `data-variant` stand before the spread and are defaults that a caller may replace.
  // The merged classes come after it.
  return (
    <button
      type="button"
      data-variant="ghost"
      {...rest}
      classList={mergedClasses(local, "tolvo-canon-iconbtn")}
    >
      <OutlineIcon name={local.icon} size={local.iconSize} />
    </button>
  );
}

/*
 * Draws an icon of the first set by reference to a sprite in the page, placed there on mount. The
 * size is only passed on as an attribute of the wrapper, for the style sheet to act on.
 */
import { type ComponentProps, mergeProps, onMount, splitProps } from "solid-js";
import icons from "./icons.json";
import { createSprite } from "./sprite";
import "./icon.css";

export type IconName = keyof typeof icons;

export interface IconProps extends Omit<ComponentProps<"svg">, "children" | "viewBox"> {
  name: IconName;
  size?: "small" | "normal" | "medium" | "large" | undefined;
}

const PREFIX = "ferrolin-icon-";

/**
 * The icon and its symbol in the sprite both take their box from here; if they differed, the
 * drawing would be scaled or shifted.
 */
const boxOf = (name: string) =>
  name === "magnifying-glass" || name === "arrow-undo-down" ? "0 0 16 16" : "0 0 20 20";

const ensureSprite = createSprite({
  id: "ferrolin-icon-sprite",
  prefix: PREFIX,
  drawings: () =>
    Object.entries(icons).map(([name, body]) => [name, { viewBox: boxOf(name), body }] as const),
});

export function Icon(props: IconProps) {
  // mergeProps skips undefined, so a size passed as undefined is "normal" too.
  const [local, rest] = splitProps(mergeProps({ size: "normal" }, props), ["name", "size"]);
  onMount(ensureSprite);
  return (
    <div data-component="icon" data-size={local.size}>
      <svg
        {...rest}
        data-slot="icon-svg"
        fill="none"
        viewBox={boxOf(local.name)}
        aria-hidden="true"
      >
        <use href={`#${PREFIX}${local.name}`} />
      </svg>
    </div>
  );
}

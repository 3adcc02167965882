/*
 * Draws an icon by reference to a sprite that is placed in the page itself once an icon mounts.
 * Name and size are read through functions, so both follow their props, and the box comes from the
 * same data as the drawing.
 */
import { type ComponentProps, onMount, splitProps } from "solid-js";
import icons from "./icons-v2.json";
import { createSprite } from "./sprite";

export type IconV2Name = keyof typeof icons;

interface IconV2Props extends Omit<ComponentProps<"svg">, "children" | "viewBox"> {
  name: IconV2Name;
  size?: "small" | "normal" | "large" | undefined;
}

const PREFIX = "ferrolin-v2-icon-";
const PIXELS = { small: 14, normal: 16, large: 20 };

const ensureSprite = createSprite({
  id: "ferrolin-v2-icon-sprite",
  prefix: PREFIX,
  drawings: () => Object.entries(icons),
});

/** The icons of the title bar and its tabs; they take the text colour around them. */
export function IconV2(props: IconV2Props) {
  const [local, rest] = splitProps(props, ["name", "size"]);
  // Without this an unknown name would fail at the viewBox below. Own names alone count, so
  // "constructor" gives a plus as well.
  const name = () => (Object.hasOwn(icons, local.name) ? local.name : "plus");
  // An absent or unknown size gives 16.
  const pixels = () => PIXELS[local.size ?? "normal"] ?? PIXELS.normal;
  onMount(ensureSprite);
  return (
    <svg
      aria-hidden="true"
      stroke-width="1.25"
      {...rest}
      data-slot="icon-svg"
      width={pixels()}
      height={pixels()}
      viewBox={icons[name()].viewBox}
      fill="none"
      xmlns="http://www.w3.org/2000/svg"
    >
      <use href={`#${PREFIX}${name()}`} />
    </svg>
  );
}

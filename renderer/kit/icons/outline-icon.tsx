import { type ComponentProps, splitProps } from "solid-js";
import { type OutlineIconName, outlinePath } from "./outline-icons";
import "./outline-icon.css";

interface OutlineIconProps extends Omit<ComponentProps<"svg">, "children" | "viewBox"> {
  name: OutlineIconName;
  /** In pixels; 16 when nothing else is said. */
  size?: number | undefined;
}

/** Any icon of the line set, in the colour of the text around it. */
export function OutlineIcon(props: OutlineIconProps) {
  const [local, rest] = splitProps(props, ["name", "size"]);
  return (
    <svg
      aria-hidden="true"
      fill="none"
      stroke="currentColor"
      stroke-width="1.75"
      stroke-linecap="round"
      stroke-linejoin="round"
      {...rest}
      data-component="outline-icon"
      viewBox="0 0 24 24"
      width={local.size ?? 16}
      height={local.size ?? 16}
    >
      <path d={outlinePath(local.name)} />
    </svg>
  );
}

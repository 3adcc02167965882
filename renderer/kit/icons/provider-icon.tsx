/*
 * Draws a provider's logo from a sprite file, with the list of known names deciding whether the id
 * can be used as the symbol.
 */
import { type ComponentProps, splitProps } from "solid-js";
import names from "./provider-names.json";
import "./provider-icon.css";

const SPRITE = `${import.meta.env.BASE_URL}icons/provider-icons.svg`;

const known = new Set(names);

interface ProviderIconProps extends Omit<ComponentProps<"svg">, "children" | "id"> {
  /** The provider's; any that has no logo gets a neutral sign. */
  id: string;
}

export function ProviderIcon(props: ProviderIconProps) {
  const [local, rest] = splitProps(props, ["id"]);
  // The comparison is exact, capitals included; without it an unknown id would point at no symbol
  // and draw nothing.
  const symbol = () => (known.has(local.id) ? local.id : "synthetic");
  return (
    <svg aria-hidden="true" {...rest} data-component="provider-icon">
      <use href={`${SPRITE}#${symbol()}`} />
    </svg>
  );
}

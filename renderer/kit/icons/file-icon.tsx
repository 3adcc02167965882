/*
 * Draws the icon of a file or folder by pointing into one sprite file, with the symbol chosen from
 * the node's path and type. In mono, the same picture serves as a mask over a rectangle in the
 * colour of the text, so only its outline counts.
 */
import { type ComponentProps, createUniqueId, Show, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import { chooseIconName } from "./file-icon-name";
import "./file-icon.css";

const SPRITE = `${import.meta.env.BASE_URL}icons/file-icons.svg`;

interface FileIconProps extends Omit<ComponentProps<"svg">, "children"> {
  node: { path: string; type: string };
  /** Only folders show it. */
  expanded?: boolean | undefined;
  /** The shape alone, in the colour of the text. */
  mono?: boolean | undefined;
}

export function FileIcon(props: FileIconProps) {
  const [local, rest] = splitProps(props, ["node", "expanded", "mono", "class", "classList"]);
  // Ids hold for the whole page; with a shared one, each mono icon would be cut out by the first
  // icon's mask.
  const mask = `file-icon-mono-${createUniqueId()}`;
  // Read inside the markup, so the symbol follows a change of path or of the expanded state.
  const Picture = () => (
    <use href={`${SPRITE}#${chooseIconName(local.node.path, local.node.type, local.expanded)}`} />
  );
  return (
    <svg aria-hidden="true" {...rest} data-component="file-icon" classList={mergedClasses(local)}>
      <Show when={local.mono} fallback={<Picture />}>
        <defs>
          <mask id={mask} mask-type="alpha">
            <Picture />
          </mask>
        </defs>
        <rect width="100%" height="100%" fill="currentColor" mask={`url(#${mask})`} />
      </Show>
    </svg>
  );
}

/*
 * Draws one option of a list as a button, with a check mark when chosen and an optional icon and
 * divider after the content.
 */
import { type ComponentProps, Show, splitProps } from "solid-js";
import { Icon, type IconName } from "../icons/icon";

interface ItemRowProps extends ComponentProps<"button"> {
  isActive: boolean;
  isChosen: boolean;
  activeIcon: IconName | undefined;
  hasDivider: boolean;
}

export function ItemRow(props: ItemRowProps) {
  // These keys are taken out so that they do not land on the button as attributes.
  const [local, rest] = splitProps(props, [
    "isActive",
    "isChosen",
    "activeIcon",
    "hasDivider",
    "children",
  ]);
  // The caller's props are spread first, so type, role and the state attributes set after them win
  // over whatever the caller passes.
  return (
    <button
      {...rest}
      type="button"
      role="option"
      data-slot="list-item"
      data-active={local.isActive}
      data-selected={local.isChosen}
      aria-selected={local.isChosen}
    >
      {local.children}
      <Show when={local.isChosen}>
        <span data-slot="list-item-selected-icon">
          <Icon name="check-small" />
        </span>
      </Show>
      <Show when={local.activeIcon}>
        {(name) => (
          <span data-slot="list-item-active-icon">
            <Icon name={name()} />
          </span>
        )}
      </Show>
      <Show when={local.hasDivider}>
        <span data-slot="list-item-divider" />
      </Show>
    </button>
  );
}

/*
 * Shows a place as plain text or as the trigger of a menu, depending on whether the options lead
 * anywhere else. Options with children become submenus, and the others become entries that can be
 * chosen. The component keeps no state of its own: what is marked follows from the values passed
 * in, and a choice goes straight to the caller's onSelect.
 */
import { For, Show } from "solid-js";
import { classNames } from "../classes";
import { OutlineIcon } from "../icons/outline-icon";
import { tolvoMenuCheckClass, tolvoMenuEndClass } from "../menu/classes";
import { DropdownMenu } from "../menu/menus";
import "./work-screen.css";

interface BreadcrumbMenuOption {
  value: string;
  label: string;
  /** Entries of a submenu; theirs are not shown. */
  children?: readonly BreadcrumbMenuOption[] | undefined;
}

interface TolvoBreadcrumbMenuSegmentProps {
  /** An ancestor has a deeper place behind it. */
  variant: "ancestor" | "leaf";
  value: string;
  /** Further places that the menu marks as the current ones. */
  activeValues?: readonly string[] | undefined;
  label: string;
  options: readonly BreadcrumbMenuOption[];
  /**
   * Gets the chosen value without its group, so equal values in two groups couldn't be told apart.
   */
  onSelect: (value: string) => void;
  class?: string | undefined;
}

/** A place in the breadcrumb; where it has neighbours, a menu leads to them. */
export function TolvoBreadcrumbMenuSegment(props: TolvoBreadcrumbMenuSegmentProps) {
  // Joins the look of the variant, the class for text or trigger and the caller's own class, so
  // both forms of the place are styled alike.
  const look = (name: string) =>
    classNames(
      `tolvo-canon-breadcrumb-${props.variant === "ancestor" ? "ancestor" : "leaf"}`,
      name,
      props.class,
    );
  // Several entries can be current at once: with the value "Liasse" and the active values "2050",
  // both the group and the form within it are marked.
  const isCurrent = (value: string) =>
    value === props.value || Boolean(props.activeValues?.includes(value));
  // A single option is taken for the place itself, so it needs children to be worth a menu. One
  // option "TVA" gives plain text, while "Liasse" with "2050" below it gives a menu.
  const hasNeighbours = () =>
    props.options.length > 1 || props.options.some(({ children }) => children?.length);

  // Serves the top level and the submenus alike. The option is read through the props each time,
  // so that the mark follows when the current values change.
  const Item = (item: { option: BreadcrumbMenuOption }) => (
    <DropdownMenu.Item
      data-active={isCurrent(item.option.value) ? "true" : undefined}
      onSelect={() => props.onSelect(item.option.value)}
    >
      <DropdownMenu.ItemLabel>{item.option.label}</DropdownMenu.ItemLabel>
      <Show when={isCurrent(item.option.value)}>
        <span class={tolvoMenuCheckClass()}>
          <OutlineIcon name="check" />
        </span>
      </Show>
    </DropdownMenu.Item>
  );

  return (
    <Show
      when={hasNeighbours()}
      fallback={<span class={look("tolvo-work-breadcrumb-static")}>{props.label}</span>}
    >
      <DropdownMenu>
        <DropdownMenu.Trigger class={look("tolvo-work-breadcrumb-trigger")}>
          {props.label}
          <OutlineIcon name="chevron-down" />
        </DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content class="tolvo-work-menu">
            <For each={props.options}>
              {(option) => (
                <Show when={option.children?.length} fallback={<Item option={option} />}>
                  <DropdownMenu.Sub>
                    <DropdownMenu.SubTrigger
                      class="tolvo-work-menu-sub-trigger"
                      data-active={isCurrent(option.value) ? "true" : undefined}
                    >
                      {option.label}
                      <span class={tolvoMenuEndClass("tolvo-work-menu-sub-end")}>
                        <OutlineIcon name="chevron-right" />
                      </span>
                    </DropdownMenu.SubTrigger>
                    <DropdownMenu.Portal>
                      <DropdownMenu.SubContent class="tolvo-work-menu tolvo-work-submenu">
                        <For each={option.children}>{(child) => <Item option={child} />}</For>
                      </DropdownMenu.SubContent>
                    </DropdownMenu.Portal>
                  </DropdownMenu.Sub>
                </Show>
              )}
            </For>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </Show>
  );
}

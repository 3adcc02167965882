/*
 * Draws a row of choices on top of Kobalte's segmented control. The control knows only text, so
 * items are turned into string keys on the way in, and the key it reports is looked up among the
 * options on the way out; callers deal in items alone. Props named in OWN are used here, and the
 * rest go to the root element unchanged.
 */
import * as KitGroup from "@kobalte/core/segmented-control";
import { For, type JSX, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./radio-group.css";

/**
 * The DOM's onSelect takes an event, so it is left out and declared anew below with an item.
 */
interface RadioGroupProps<Item>
  extends Omit<JSX.HTMLAttributes<HTMLElement>, "onSelect" | "onChange" | "children"> {
  options: readonly Item[];
  current?: Item | undefined;
  defaultValue?: Item | undefined;
  /** What tells the items apart; the item as text without it. */
  value?: ((item: Item) => string) | undefined;
  label?: ((item: Item) => string) | undefined;
  /**
   * Gets the option whose key was chosen, or undefined when no option has that key.
   */
  onSelect?: ((item: Item | undefined) => void) | undefined;
  size?: "medium" | "small" | undefined;
  /** Takes the full width, shared equally. */
  fill?: boolean | undefined;
  pad?: "normal" | "none" | undefined;
  disabled?: boolean | undefined;
  readOnly?: boolean | undefined;
  name?: string | undefined;
  required?: boolean | undefined;
}

/**
 * These names stay off the root element. "as const" keeps them as literals, from which splitProps
 * types both halves.
 */
const OWN = [
  "options",
  "current",
  "defaultValue",
  "value",
  "label",
  "onSelect",
  "size",
  "fill",
  "pad",
  "class",
  "classList",
] as const;

/** No item's key. */
const NONE = "\0";

/** A few choices side by side. */
export function RadioGroup<Item>(props: RadioGroupProps<Item>) {
  const [local, rest] = splitProps(props, OWN);
  // Keys must differ between options. Plain objects without a value function would all become
  // "[object Object]", and onSelect would then get the first of them.
  const keyOf = (item: Item) => (local.value ? local.value(item) : String(item));
  const labelOf = (item: Item) => (local.label ? local.label(item) : String(item));
  // Keeps a missing item undefined; String would turn it into the text "undefined", a key like the
  // others.
  const keyOfSet = (item: Item | undefined) => (item ? keyOf(item) : undefined);

  return (
    <KitGroup.Root
      {...rest}
      data-component="radio-group"
      data-size={local.size ?? "medium"}
      data-fill={local.fill ? "" : undefined}
      data-pad={local.pad ?? "normal"}
      classList={mergedClasses(local)}
      value={keyOfSet(local.current)}
      // Without one, the control kit would choose the first item.
      defaultValue={keyOfSet(local.defaultValue) ?? NONE}
      onChange={(key) => local.onSelect?.(local.options.find((item) => keyOf(item) === key))}
    >
      <div role="presentation" data-slot="radio-group-wrapper">
        <KitGroup.Indicator data-slot="radio-group-indicator" />
        <div role="presentation" data-slot="radio-group-items">
          <For each={local.options}>
            {(item) => (
              <KitGroup.Item
                value={keyOf(item)}
                data-value={keyOf(item)}
                data-slot="radio-group-item"
              >
                <KitGroup.ItemInput data-slot="radio-group-item-input" />
                <KitGroup.ItemLabel data-slot="radio-group-item-label">
                  <span data-slot="radio-group-item-control">{labelOf(item)}</span>
                </KitGroup.ItemLabel>
              </KitGroup.Item>
            )}
          </For>
        </div>
      </div>
    </KitGroup.Root>
  );
}

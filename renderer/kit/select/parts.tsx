/*
 * Draws the two pieces that a popup is made of: the row of an option and the search field above
 * the rows. Neither keeps any state; what they show comes in through props. A row takes no events
 * itself but carries its key, by which the list finds the option again, while the field passes its
 * text and its keys on.
 */
import { type ParentProps, Show } from "solid-js";
import { mergedClasses } from "../classes";
import { Icon } from "../icons/icon";
import { tolvoMenuCheckClass, tolvoMenuRowClass } from "../menu/classes";
import { TolvoMenuSearch, TolvoMenuSearchInput } from "../menu/rows";

interface OptionRowProps extends ParentProps {
  /**
   * Made from the place in the list, not from the option, so it changes hands when a search
   * reorders the rows.
   */
  id: string;
  /**
   * Written to data-key and read back from there when the pointer or a click hits the row.
   */
  key: string;
  /**
   * Where the keys act now, which is independent of being chosen: a row can be either, both or
   * neither.
   */
  isHighlighted: boolean;
  isChosen: boolean;
  class: string | undefined;
  classList: Record<string, boolean | undefined> | undefined;
}

/** The list around the rows reads the keys and the pointer for all of them. */
export function OptionRow(props: OptionRowProps) {
  return (
    <div
      role="option"
      id={props.id}
      data-slot="select-select-item"
      data-key={props.key}
      data-highlighted={props.isHighlighted ? "" : undefined}
      data-selected={props.isChosen ? "" : undefined}
      aria-selected={props.isChosen}
      tabIndex={-1}
      classList={mergedClasses(props, tolvoMenuRowClass())}
    >
      <span data-slot="select-select-item-label">{props.children}</span>
      <Show when={props.isChosen}>
        <span data-slot="select-select-item-indicator" class={tolvoMenuCheckClass()}>
          <Icon name="check-small" size="small" />
        </span>
      </Show>
    </div>
  );
}

interface SearchFieldProps {
  ref: (element: HTMLElement) => void;
  listId: string;
  /**
   * Names the highlighted row to assistive technology, since the focus itself stays in the field.
   * Undefined when nothing is highlighted, which drops the attribute.
   */
  activeRowId: string | undefined;
  text: string;
  placeholder?: string | undefined;
  onInput: (text: string) => void;
  onKeyDown: (event: KeyboardEvent) => void;
}

/** Keeps the focus while the keys move through the list below it. */
export function SearchField(props: SearchFieldProps) {
  return (
    <TolvoMenuSearch data-slot="select-search">
      <Icon name="magnifying-glass" size="small" />
      <TolvoMenuSearchInput
        ref={props.ref}
        data-slot="select-search-input"
        role="combobox"
        aria-expanded="true"
        aria-controls={props.listId}
        aria-activedescendant={props.activeRowId}
        aria-label="Rechercher"
        placeholder={props.placeholder ?? "Rechercher..."}
        value={props.text}
        onInput={(event) => props.onInput(event.currentTarget.value)}
        onKeyDown={props.onKeyDown}
      />
    </TolvoMenuSearch>
  );
}

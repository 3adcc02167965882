/*
 * Renders a controlled search input with an optional icon, a clear button and a caller's action
 * beside it. The text lives with the caller: typing and clearing both go out through `onType` and
 * come back as `text`, which also decides whether the clear button shows. The input announces the
 * active row through `aria-activedescendant`, so the DOM focus needn't leave it while `onKeyDown`
 * hands the keys to the caller.
 */
import { type JSX, onMount, Show } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { IconButton } from "../button/icon-button";
import { Icon } from "../icons/icon";
import { TextField } from "../text-field/text-field";

export interface ListSearch {
  placeholder?: string | undefined;
  autofocus?: boolean | undefined;
  hideIcon?: boolean | undefined;
  class?: string | undefined;
  /** Stands behind the search frame. */
  action?: JSX.Element;
}

interface SearchFieldProps {
  search: ListSearch;
  listId: string;
  /**
   * Has to be the DOM id of a row, not its key, since it goes into `aria-activedescendant`;
   * undefined leaves the attribute out.
   */
  activeRowId: string | undefined;
  text: string;
  onType: (text: string) => void;
  onKeyDown: (event: KeyboardEvent) => void;
}

/** The field above a list: it keeps the focus while the keys move through the rows. */
export function SearchField(props: SearchFieldProps) {
  const { t } = useI18n();
  // Filled by the `ref` callback while rendering, hence set by the time `onMount` runs.
  let field: HTMLInputElement | undefined;

  // Browsers heed `autofocus` once in a page.
  onMount(() => {
    if (props.search.autofocus) field?.focus();
  });

  function clear() {
    props.onType("");
    // Emptying the text takes the clear button away, and the focus with it. The microtask focuses
    // the input after that update.
    queueMicrotask(() => field?.focus());
  }

  function focusField(event: PointerEvent) {
    event.stopPropagation();
    // A press on the input itself keeps its default, so that the caret lands where the pointer is.
    // Buttons keep theirs too; a press on the icon or the padding goes to the input.
    if (event.target === field) return;
    if (event.target instanceof Element && event.target.closest("button")) return;
    event.preventDefault();
    field?.focus();
  }

  return (
    <div data-slot="list-search-wrapper">
      <div data-slot="list-search" class={props.search.class} onPointerDown={focusField}>
        <div data-slot="list-search-container">
          <Show when={!props.search.hideIcon}>
            <Icon name="magnifying-glass" />
          </Show>
          <TextField
            ref={(element: HTMLInputElement) => {
              field = element;
            }}
            variant="ghost"
            type="text"
            role="combobox"
            aria-label={props.search.placeholder}
            aria-expanded="true"
            aria-controls={props.listId}
            aria-activedescendant={props.activeRowId}
            placeholder={props.search.placeholder}
            autofocus={props.search.autofocus}
            spellcheck={false}
            autocorrect="off"
            autocomplete="off"
            autocapitalize="off"
            value={props.text}
            onChange={props.onType}
            onKeyDown={props.onKeyDown}
          />
        </div>
        <Show when={props.text}>
          <IconButton
            icon="circle-x"
            variant="ghost"
            aria-label={t("ui.list.clearFilter")}
            onClick={clear}
          />
        </Show>
      </div>
      {props.search.action}
    </div>
  );
}

/*
 * Lays out the inside of an open chooser and turns pointer events into options. Sections are drawn
 * one after the other, but their rows are numbered through, so that a row's place is its index in
 * the flat list of options. The highlight works with these places and with the options' keys. Key
 * presses in the field and in the list go to the same handler, and a click hands its option to the
 * owner, which decides whether to close.
 */
import { type JSX, Show } from "solid-js";
import type { ListGroup } from "../list/filter";
import { Groups } from "../list/parts";
import { Rows } from "../list/rows";
import { tolvoMenuLabelClass } from "../menu/classes";
import { TolvoMenuEmpty } from "../menu/rows";
import { isResting } from "../resting-pointer";
import type { createHighlight } from "./highlight";
import { OptionRow, SearchField } from "./parts";

/**
 * The owner filters: the field reports its text, and the sections come back changed.
 */
interface ChooserSearch<Option> {
  text: string;
  onInput: (text: string) => void;
  /** Nothing while the text is blank; a chosen option stays in the list without being found. */
  isMeant: ((option: Option) => boolean) | undefined;
  placeholder?: string | undefined;
}

export interface PopupContent<Option> {
  /** What the search leaves. */
  sections: ListGroup<Option>[];
  /**
   * Has to be unique within the list. The highlight is kept as a key, and lookups stop at the
   * first match, so of two options with one key the second could not be chosen by a click.
   */
  keyOf: (option: Option) => string;
  isChosen: (option: Option) => boolean;
  row: (option: Option) => JSX.Element;
  /** Several can be chosen, one after the other. */
  multiple?: boolean | undefined;
  /** Present when there is a search field. */
  search?: ChooserSearch<Option> | undefined;
  label: string | undefined;
  /** The id of what names the list; the trigger does where there is none. */
  labelledBy: string | undefined;
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

interface ChooserPopupProps<Option> {
  content: PopupContent<Option>;
  /**
   * The items of all sections in their order; places count in this array.
   */
  options: readonly Option[];
  highlight: ReturnType<typeof createHighlight<Option>>;
  listId: string;
  triggerId: string;
  /**
   * Undefined until the list element is mounted and listRef has handed it over.
   */
  list: HTMLElement | undefined;
  listRef: (element: HTMLElement) => void;
  fieldRef: (element: HTMLElement) => void;
  onKeyDown: (event: KeyboardEvent) => void;
  /**
   * A click on a heading or between rows gives undefined, which the handler has to accept.
   */
  onChoose: (option: Option | undefined) => void;
}

/** The search field and the options below it. */
export function ChooserPopup<Option>(props: ChooserPopupProps<Option>) {
  // Taking these two out once keeps them live, because content is itself a props object and its
  // members are read through it later. Taking members out of content here would freeze them.
  const { content, highlight } = props;

  /** The option under the pointer. */
  function optionAt(event: Event) {
    // The pointer mostly hits the label or the icon inside a row, so the search climbs from there
    // to the row.
    const element = event.target instanceof Element && event.target.closest('[role="option"]');
    if (!element) return undefined;
    const key = element.getAttribute("data-key");
    return props.options.find((option) => content.keyOf(option) === key);
  }

  // The place counts over all sections: after a section of two rows, the next one begins at place
  // 2.
  const row = (option: Option, place: number) => {
    // isAt is a selector by key, so a move updates the row that loses the highlight and the one
    // that gets it, not the whole list.
    const key = content.keyOf(option);
    return (
      <OptionRow
        id={highlight.rowId(place)}
        key={key}
        isHighlighted={highlight.isAt(key)}
        isChosen={content.isChosen(option)}
        class={content.class}
        classList={content.classList}
      >
        {content.row(option)}
      </OptionRow>
    );
  };

  // Rows is told the highlighted place because scrolling looks that row up by its id and does
  // nothing if it isn't in the document.
  const Sections = () => (
    <Groups groups={content.sections}>
      {(section, offset) => (
        <>
          <Show when={section.category}>
            <div role="presentation" data-slot="select-section" class={tolvoMenuLabelClass()}>
              {section.category}
            </div>
          </Show>
          <Rows
            items={section.items}
            offset={offset}
            total={props.options.length}
            needed={[highlight.index()]}
            scroller={props.list}
          >
            {(option, index) => row(option, offset + index())}
          </Rows>
        </>
      )}
    </Groups>
  );

  // With a search field, the field has the focus and names the active row; without one, the list
  // does both. That is why tabIndex and aria-activedescendant depend on the search.
  return (
    <>
      <Show when={content.search}>
        {(search) => (
          <SearchField
            ref={props.fieldRef}
            listId={props.listId}
            activeRowId={highlight.activeRowId()}
            text={search().text}
            placeholder={search().placeholder}
            onInput={search().onInput}
            onKeyDown={props.onKeyDown}
          />
        )}
      </Show>
      <div
        ref={props.listRef}
        id={props.listId}
        role="listbox"
        aria-label={content.label}
        aria-labelledby={content.label ? undefined : (content.labelledBy ?? props.triggerId)}
        aria-multiselectable={content.multiple}
        aria-activedescendant={content.search ? undefined : highlight.activeRowId()}
        tabIndex={content.search ? -1 : 0}
        data-slot="select-select-content-list"
        data-keys={highlight.isByKey() ? "" : undefined}
        onKeyDown={props.onKeyDown}
        onPointerMove={(event) => {
          // A resting pointer must not take the highlight from the keys when rows move beneath it.
          // Between rows there is no option, and the highlight stays where it was.
          if (!isResting(event)) highlight.point(optionAt(event));
        }}
        // The focus stays where the keys are read.
        onMouseDown={(event) => event.preventDefault()}
        onClick={(event) => props.onChoose(optionAt(event))}
      >
        <Sections />
      </div>
      <Show when={props.options.length === 0}>
        <TolvoMenuEmpty data-slot="select-empty" role="status">
          Aucun résultat
        </TolvoMenuEmpty>
      </Show>
    </>
  );
}

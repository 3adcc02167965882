/*
 * Draws a searchable, grouped list of options and connects its field, keys and pointer to one
 * shared state. That state, from useFilteredList, holds the filter text, the grouped items and the
 * active key; typing changes the text, which yields new groups, and the rows are drawn from them.
 * Keys arrive from the search field, from a focused row or through the handle given to the caller,
 * and all pass through the same handler. Keyboard and pointer compete for the active row, so two
 * signals record which of them moved last.
 */
import {
  batch,
  createEffect,
  createMemo,
  createSelector,
  createSignal,
  createUniqueId,
  type JSX,
  on,
  Show,
} from "solid-js";
import type { IconName } from "../icons/icon";
import { isResting } from "../resting-pointer";
import type { ListGroup } from "./filter";
import { type FilteredListProps, isEnter, stepOf, useFilteredList } from "./filtered-list";
import { ItemRow } from "./item-row";
import { EmptyMessage, GroupHeader, Groups } from "./parts";
import { Rows } from "./rows";
import { createListScrolling } from "./scrolling";
import { type ListSearch, SearchField } from "./search-field";
import "./list.css";

interface ListHandle {
  /** For keys that are caught elsewhere. */
  onKeyDown: (event: KeyboardEvent) => void;
  /**
   * Names an element outside the list that does the scrolling; undefined returns to the list's
   * own.
   */
  setScrollRef: (element: HTMLElement | undefined) => void;
  /**
   * Acts like typing, and loads the items again even when the text is the same.
   */
  setFilter: (text: string) => void;
}

export interface ListProps<Item> extends FilteredListProps<Item> {
  children: (item: Item) => JSX.Element;
  class?: string | undefined;
  /**
   * True gives a field with no options set; without a field the rows themselves take the focus.
   */
  search?: ListSearch | boolean | undefined;
  emptyMessage?: string | undefined;
  loadingMessage?: string | undefined;
  /**
   * Imposes the text of the field; when undefined, the list keeps its own.
   */
  filter?: string | undefined;
  onFilter?: ((text: string) => void) | undefined;
  /**
   * Also called at the start and whenever the items change, with undefined when no row is active.
   */
  onMove?: ((item: Item | undefined) => void) | undefined;
  /** Sees every key but Escape first, and keeps it from the list by preventing its default. */
  onKeyEvent?: ((event: KeyboardEvent, item: Item | undefined) => void) | undefined;
  ref?: ((handle: ListHandle) => void) | undefined;
  activeIcon?: IconName | undefined;
  divider?: boolean | undefined;
  /** One more row after the last. */
  add?: { render: () => JSX.Element; class?: string | undefined } | undefined;
  itemWrapper?: ((item: Item, row: JSX.Element) => JSX.Element) | undefined;
  groupHeader?: ((group: ListGroup<Item>) => JSX.Element) | undefined;
}

/** A list to choose from, with its search field. */
export function List<Item>(props: ListProps<Item>) {
  const list = useFilteredList(props);
  const id = createUniqueId();
  const [ownScroller, setOwnScroller] = createSignal<HTMLElement>();
  const [otherScroller, setOtherScroller] = createSignal<HTMLElement>();
  const scroller = () => otherScroller() ?? ownScroller();
  const [mouseActive, setMouseActive] = createSignal(false);
  const [isByKey, setByKey] = createSignal(false);
  // What the field shows, spaces included. The list state holds the trimmed text: "four " is shown
  // with its space but searched as "four".
  const [shownText, setShownText] = createSignal("");

  const search = (): ListSearch | undefined =>
    props.search === true ? {} : props.search || undefined;
  const activeItem = () => list.flat()[list.activeIndex()];
  // Found by key, so an equal copy of the chosen item still gets its row drawn, though only the
  // identical object is marked as chosen. It is -1 when there is none.
  const currentIndex = createMemo(() => {
    const { current } = props;
    if (current === undefined) return -1;
    return list.flat().findIndex((item) => props.key(item) === props.key(current));
  });
  // Updates only the rows that become active or cease to be, instead of every row at each move.
  const isActive = createSelector(list.active);
  const rowId = (index: number) => `${id}-${index}`;

  function type(text: string) {
    // At once: a caller who imposes the filter would else put the old text back first, and the
    // caret at its end.
    batch(() => {
      setShownText(text);
      list.onInput(text);
      props.onFilter?.(text);
    });
  }

  function setFilter(text: string) {
    // Must be read before type changes the filter. An unchanged text triggers no new search by
    // itself, so the refetch alone makes it run.
    const isSame = text === list.filter();
    type(text);
    if (isSame) list.refetch();
    else queueMicrotask(list.refetch);
  }

  // Takes over the caller's text without calling onFilter, which would only echo it. As shownText
  // is tracked too, a caller who holds "a" and ignores a typed "ab" gets "a" back in the field.
  createEffect(() => {
    const { filter } = props;
    if (filter === undefined || filter === shownText()) return;
    setShownText(filter);
    list.onInput(filter);
  });

  const findByKey = createListScrolling(props, list, scroller, mouseActive);
  createEffect(on([list.active, list.flat], () => props.onMove?.(activeItem())));

  function onKeyDown(event: KeyboardEvent) {
    // Rows that scroll away beneath a still pointer fire mouse leave events; with this off they do
    // not clear the active row.
    setMouseActive(false);
    if (stepOf(event)) setByKey(true);
    // Left untouched, so that whatever surrounds the list can handle it.
    if (event.key === "Escape") return;
    props.onKeyEvent?.(event, activeItem());
    if (event.defaultPrevented) return;
    // With a search field, other keys belong to the text being typed.
    if (isEnter(event) || stepOf(event) || !search()) list.onKeyDown(event);
    // Without a search field the focus is on a row, and goes along.
    if (!search() && stepOf(event)) findByKey(list.active() ?? "")?.focus({ preventScroll: true });
  }

  function onPointerMove(event: MouseEvent, item: Item) {
    if (isResting(event)) return;
    setMouseActive(true);
    setByKey(false);
    list.setActive(props.key(item));
  }

  // Handed over during setup, before any row exists.
  props.ref?.({ onKeyDown, setScrollRef: setOtherScroller, setFilter });

  // Stands behind the last group, or alone when no item is left, so the offer remains whatever is
  // typed.
  const Add = () => (
    <Show when={props.add}>
      {(add) => (
        <div data-slot="list-item-add" class={add().class}>
          {add().render()}
        </div>
      )}
    </Show>
  );

  // Appears only when there are no items and no added row; with an added row neither loading nor
  // emptiness is announced here.
  const Empty = () => (
    <div data-slot="list-empty-state">
      <div data-slot="list-message" role="status">
        <EmptyMessage
          isLoading={list.grouped.loading}
          filter={list.filter()}
          loadingMessage={props.loadingMessage}
          emptyMessage={props.emptyMessage}
        />
      </div>
    </div>
  );

  // The index counts within the group, the place over the whole list: with two groups of two, the
  // third row has index 0 and place 2. Ids need the place to stay unique.
  const row = (item: Item, index: number, place: number, isLast: boolean) => {
    const key = props.key(item);
    // Without a search field one row must be reachable with Tab: the active one, or the first when
    // none is active.
    const isEntry = () => isActive(key) || (place === 0 && list.activeIndex() < 0);
    return (
      <ItemRow
        id={rowId(place)}
        data-key={key}
        isActive={isActive(key)}
        isChosen={item === props.current}
        activeIcon={props.activeIcon}
        hasDivider={Boolean(props.divider) && !isLast}
        tabIndex={!search() && isEntry() ? 0 : -1}
        onClick={() => props.onSelect?.(item, index)}
        onKeyDown={onKeyDown}
        onMouseMove={(event) => onPointerMove(event, item)}
        onMouseLeave={() => {
          // Only a pointer that moved last may clear the active row; after a key press it stays.
          if (mouseActive()) list.setActive(null);
        }}
      >
        {props.children(item)}
      </ItemRow>
    );
  };

  return (
    <div data-component="list" data-choice={props.current !== undefined} class={props.class}>
      <Show when={search()}>
        {(options) => (
          <SearchField
            search={options()}
            listId={id}
            activeRowId={list.activeIndex() >= 0 ? rowId(list.activeIndex()) : undefined}
            text={shownText()}
            onType={type}
            onKeyDown={onKeyDown}
          />
        )}
      </Show>
      <div
        ref={setOwnScroller}
        id={id}
        // A message is no option to choose.
        {...(list.flat().length > 0 && { role: "listbox", "aria-label": search()?.placeholder })}
        data-slot="list-scroll"
        data-keys={isByKey() ? "" : undefined}
      >
        <Show
          when={list.flat().length > 0}
          fallback={
            <Show when={props.add} fallback={<Empty />}>
              <div data-slot="list-group">
                <div data-slot="list-items">
                  <Add />
                </div>
              </div>
            </Show>
          }
        >
          <Groups groups={list.grouped.latest ?? []}>
            {(group, offset, isLastGroup) => (
              // biome-ignore lint/a11y/useSemanticElements: a listbox holds no fieldset
              <div data-slot="list-group" role="group" aria-label={group.category || undefined}>
                <Show when={group.category}>
                  <GroupHeader scroller={scroller()}>
                    {props.groupHeader?.(group) ?? group.category}
                  </GroupHeader>
                </Show>
                <div data-slot="list-items">
                  <Rows
                    items={group.items}
                    offset={offset}
                    total={list.flat().length}
                    needed={[list.activeIndex(), currentIndex()]}
                    scroller={scroller()}
                  >
                    {(item, index) => {
                      // Decides on the divider: the very last item keeps its own when an added row
                      // follows.
                      const isLast =
                        index() === group.items.length - 1 && !(isLastGroup && props.add);
                      const drawn = row(item, index(), offset + index(), isLast);
                      // A wrapper that returns nothing leaves the bare row.
                      return props.itemWrapper?.(item, drawn) ?? drawn;
                    }}
                  </Rows>
                  <Show when={isLastGroup}>
                    <Add />
                  </Show>
                </div>
              </div>
            )}
          </Groups>
        </Show>
      </div>
    </div>
  );
}

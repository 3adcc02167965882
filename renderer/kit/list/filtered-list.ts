import { createEffect, createMemo, createResource, createSignal, on, untrack } from "solid-js";
import {
  type FilterRules,
  filterItems,
  type GroupRules,
  groupItems,
  type ListGroup,
} from "./filter";

type Items<Item> = Item[] | undefined;
type ItemSource<Item> = Items<Item> | Promise<Items<Item>>;

export interface FilteredListProps<Item> extends FilterRules<Item>, GroupRules<Item> {
  /** A function runs again for each typed text, and when something that it reads changes. */
  items: ItemSource<Item> | ((filter: string) => ItemSource<Item>);
  /** Unique in the list. */
  key: (item: Item) => string;
  /** The item chosen at present. */
  current?: Item | undefined;
  /** Leaves all items inactive until the user moves. */
  noInitialSelection?: boolean | undefined;
  onSelect?: ((item: Item, index: number) => void) | undefined;
}

export const isEnter = (event: KeyboardEvent) => event.key === "Enter" && !event.isComposing;

/** What a key does in the list: Ctrl+N and Ctrl+P stand for the arrows. */
export function stepOf(event: KeyboardEvent): 1 | -1 | undefined {
  if (event.altKey || event.metaKey || (event.ctrlKey && event.shiftKey)) return undefined;
  const key = event.key.toLowerCase();
  if (key === (event.ctrlKey ? "n" : "arrowdown")) return 1;
  if (key === (event.ctrlKey ? "p" : "arrowup")) return -1;
  return undefined;
}

/** The state of a list that is narrowed by a typed text and moved through by keyboard. */
export function useFilteredList<Item>(props: FilteredListProps<Item>) {
  const [filter, setFilter] = createSignal("");
  const [loads, countLoad] = createSignal(0);

  const source = createMemo(() => {
    loads();
    const text = filter();
    return { text, items: typeof props.items === "function" ? props.items(text) : props.items };
  });

  const arrange = (items: Items<Item>, text: string) =>
    groupItems(filterItems(items ?? [], text, props), props);

  const [grouped] = createResource<ListGroup<Item>[], ReturnType<typeof source>>(
    source,
    ({ items, text }) =>
      items instanceof Promise
        ? items.then((loaded) => arrange(loaded, text))
        : arrange(items, text),
    { initialValue: [] },
  );
  const flat = createMemo(() => (grouped.latest ?? []).flatMap(({ items }) => items));

  const [active, setActive] = createSignal<string | null>(
    props.noInitialSelection || props.current === undefined ? "" : props.key(props.current),
  );
  const activeIndex = createMemo(() => flat().findIndex((item) => props.key(item) === active()));

  function reset() {
    const [first] = flat();
    if (first !== undefined) setActive(props.noInitialSelection ? "" : props.key(first));
  }
  createEffect(on(flat, reset));

  const search = (text: string) => {
    isAwaited = false;
    setFilter(text);
  };
  const choose = () => {
    const item = flat()[activeIndex()];
    if (item !== undefined) props.onSelect?.(item, activeIndex());
  };
  /** Enter came before what was typed was found: what stands there by now belongs to the text before. */
  let isAwaited = false;
  createEffect(() => {
    if (grouped.loading || !isAwaited) return;
    isAwaited = false;
    untrack(choose);
  });

  function move(step: 1 | -1) {
    const items = flat();
    const from = activeIndex() === -1 && step === -1 ? 0 : activeIndex();
    const item = items[(from + step + items.length) % items.length];
    if (item !== undefined) setActive(props.key(item));
  }

  return {
    grouped,
    filter,
    flat,
    reset,
    refetch: () => countLoad((count) => count + 1),
    clear: () => search(""),
    onInput: (text: string) => search(text.trim()),
    active,
    setActive,
    activeIndex,
    onKeyDown(event: KeyboardEvent) {
      if (isEnter(event)) {
        event.preventDefault();
        isAwaited = grouped.loading;
        if (!isAwaited) choose();
        return;
      }
      const step = stepOf(event);
      if (!step) return;
      isAwaited = false;
      event.preventDefault();
      move(step);
    },
  };
}

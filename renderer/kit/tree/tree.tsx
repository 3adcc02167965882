import {
  createEffect,
  createMemo,
  createSelector,
  createSignal,
  createUniqueId,
  For,
  on,
  onMount,
} from "solid-js";
import { createTypedWord, isLetter } from "../typed-word";
import { placesOf, rowByLetters, stepOf, type TreeRow } from "./rows";
import { DrawnRow, type TreeMenus } from "./tree-row";
import { createVisibleRange } from "./visible-range";
import "./tree.css";

const NO_ROW: TreeRow = { id: "", level: 0, label: "" };

export interface TreeHandle {
  /** Brings a row into view. */
  reveal: (id: string) => void;
  /** Puts the keyboard on a row. */
  focus: (id: string) => void;
}

interface TreeProps {
  /** What is on show, from top to bottom. */
  rows: readonly TreeRow[];
  "aria-label": string;
  ref?: ((handle: TreeHandle) => void) | undefined;
}

/**
 * Sections, folders and leaves as one list of lines. Only those near the visible part are drawn, so a
 * folder with thousands of them opens at once.
 */
export function Tree(props: TreeProps) {
  const id = createUniqueId();
  const word = createTypedWord();
  const [tree, setTree] = createSignal<HTMLElement>();
  /** Has or would have the focus; its row is always drawn. */
  const [current, setCurrent] = createSignal<string>();
  let isFocused = false;
  /** Letters find rows for who moves among them by key; whoever has clicked one writes elsewhere. */
  let isClicked = false;
  let isMenuOpen = false;

  const places = createMemo(() => placesOf(props.rows));
  const indexes = createMemo(() => new Map(props.rows.map((row, index) => [row.id, index])));
  const total = () => (places().at(-1)?.rows ?? 0) + (props.rows.at(-1)?.span ?? 1);
  const range = createVisibleRange(tree, total);
  /** Where the Tab key enters. */
  const entry = createMemo(() => {
    const known = current();
    if (known !== undefined && indexes().has(known)) return known;
    return (props.rows.find((row) => row.isActive) ?? props.rows[0])?.id;
  });
  const isEntry = createSelector(entry);
  const drawn = createMemo(() => {
    const { from, to } = range();
    return props.rows
      .filter((row, index) => {
        const { rows: before = 0 } = places()[index] ?? {};
        return (before >= from && before <= to) || row.id === entry();
      })
      .map((row) => row.id);
  });

  const elementId = (row: string) => `${id}-${row}`;
  const elementOf = (row: string) => document.getElementById(elementId(row));

  function focus(row: string) {
    setCurrent(row);
    elementOf(row)?.focus();
  }

  function reveal(row: string) {
    setCurrent(row);
    elementOf(row)?.scrollIntoView({ block: "nearest" });
  }

  onMount(() => props.ref?.({ reveal, focus }));

  // The keyboard goes on from the place of a row that went away under it.
  createEffect(
    on(indexes, (_, before: ReadonlyMap<string, number> | undefined) => {
      const lost = current();
      if (lost !== undefined && !indexes().has(lost)) {
        const index = Math.min(before?.get(lost) ?? 0, props.rows.length - 1);
        setCurrent(props.rows[index]?.id);
        if (isFocused) queueMicrotask(focusCurrent);
      }
      return indexes();
    }),
  );

  const isEdited = () => props.rows.some(({ editor }) => editor);
  // A row that changes its place among those drawn loses the focus on the way.
  createEffect(
    on(range, () => {
      if (!isFocused || isEdited() || document.activeElement !== document.body) return;
      elementOf(entry() ?? "")?.focus({ preventScroll: true });
    }),
  );

  function focusCurrent() {
    const row = entry();
    if (row !== undefined && !isEdited()) focus(row);
  }

  const menusOf = (row: string): TreeMenus => ({
    opened() {
      setCurrent(row);
      isMenuOpen = true;
    },
    closed() {
      if (!isMenuOpen) return;
      isMenuOpen = false;
      queueMicrotask(() => {
        const { activeElement } = document;
        const isTaken = activeElement !== document.body && !tree()?.contains(activeElement);
        if (!isTaken) focusCurrent();
      });
    },
  });

  function onKeyDown(event: KeyboardEvent) {
    const index = indexes().get(entry() ?? "") ?? -1;
    if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return;
    // Keys of an open menu pass here too: it belongs to its row.
    if (!tree()?.contains(event.target as Node)) return;
    const step = stepOf(props.rows, index, event.key);
    if (step) isClicked = false;
    const isBegun = event.key !== " " || word.isGoingOn(event.timeStamp);
    const isWord = isLetter(event) && isBegun && !isClicked;
    if (step && "toggle" in step) props.rows[step.toggle]?.onPress?.();
    else if (step) focusAt(step.to);
    else if (isWord) focusAt(rowByLetters(props.rows, word.add(event.key, event.timeStamp), index));
    else return;
    event.preventDefault();
  }

  function focusAt(index: number) {
    const row = props.rows[index];
    if (row) focus(row.id);
  }

  return (
    <div
      ref={setTree}
      role="tree"
      aria-label={props["aria-label"]}
      data-component="tree"
      style={{ "--rows": total(), "--gaps": places().at(-1)?.gaps ?? 0 }}
      onKeyDown={onKeyDown}
      onClick={({ detail }) => {
        // Pressed by key, it has none.
        isClicked = detail > 0;
      }}
      onFocusIn={({ target }) => {
        const row = target.closest<HTMLElement>("[data-row]")?.dataset.row;
        if (row === undefined) return;
        isFocused = true;
        setCurrent(row);
      }}
      onFocusOut={({ target }) => {
        // A row that is taken away loses the focus too, but the user has not left.
        queueMicrotask(() => {
          if (target.isConnected) isFocused = tree()?.contains(document.activeElement) ?? false;
          if (!isFocused) isClicked = false;
        });
      }}
    >
      <For each={drawn()}>
        {(key) => {
          const index = () => indexes().get(key) ?? -1;
          // On its way out a row still shows what it was.
          const row = createMemo<TreeRow>((last) => props.rows[index()] ?? last, NO_ROW);
          const place = () => places()[index()];
          return (
            <DrawnRow
              row={row()}
              place={place()}
              focus={focusCurrent}
              menus={menusOf(key)}
              attributes={{
                id: elementId(key),
                role: "treeitem",
                get tabIndex() {
                  return isEntry(key) ? 0 : -1;
                },
                get "aria-level"() {
                  return row().level + 1;
                },
                get "aria-posinset"() {
                  return place()?.position;
                },
                get "aria-setsize"() {
                  return place()?.siblings.count;
                },
                get "aria-expanded"() {
                  return row().isOpen;
                },
                get "aria-current"() {
                  return row().isActive ? "page" : undefined;
                },
                get "aria-disabled"() {
                  return row().kind === "note" || undefined;
                },
                get "aria-haspopup"() {
                  return row().menu ? "menu" : undefined;
                },
              }}
            />
          );
        }}
      </For>
    </div>
  );
}

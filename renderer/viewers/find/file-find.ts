import { batch, createEffect, createMemo, createSignal, onCleanup } from "solid-js";
import { scrollParent } from "../file/virtualizers";
import { drawnRanges, findMatches, lineStarts, type Match, type Searchable } from "./matches";
import { type FindHost, pageFinds } from "./page-finds";

/** What a viewer's caller can do with its find. */
export interface FindHandle {
  focus(): void;
}

interface FindOptions {
  shell: () => HTMLElement | undefined;
  /** Holds the drawn lines. */
  root: () => ShadowRoot | undefined;
  searchable: () => Searchable | undefined;
  /** Lines between the changes of a diff, folded away. */
  isHidden: (match: Match) => boolean;
  /** Brings a line that is not drawn into the view. */
  scrollToLine: (match: Match) => void;
}

const ALL = "ferrolin-find";
const CURRENT = "ferrolin-find-current";
const BAR_GAP = 8;

function clearPainting() {
  CSS.highlights.delete(ALL);
  CSS.highlights.delete(CURRENT);
}

/** The find of one viewer. */
export function createFileFind(options: FindOptions) {
  const [open, setOpen] = createSignal(false);
  const [query, setQuery] = createSignal("");
  const [matches, setMatches] = createSignal<readonly Match[]>([]);
  const starts = createMemo(() => lineStarts(matches()));
  const [index, setIndex] = createSignal(0);
  const [pos, setPos] = createSignal({ top: BAR_GAP, right: BAR_GAP });
  let input: HTMLInputElement | undefined;

  /** Painted anew whenever lines were: others are drawn then. */
  function paint(): StaticRange | undefined {
    const root = options.root();
    if (!open() || !root) return undefined;
    clearPainting();
    const ranges = drawnRanges(root, matches(), starts());
    const current = matches()[index()];
    const currentRange = current && ranges.get(current);
    if (current) ranges.delete(current);
    if (ranges.size > 0) CSS.highlights.set(ALL, new Highlight(...ranges.values()));
    if (currentRange) CSS.highlights.set(CURRENT, new Highlight(currentRange));
    return currentRange;
  }

  function show() {
    const match = matches()[index()];
    const range = paint();
    if (range) {
      range.startContainer.parentElement?.scrollIntoView({ block: "center", inline: "center" });
    } else if (match) options.scrollToLine(match);
  }

  /** Searches anew; `reset` begins with the first match. */
  function refresh({ reset = false, scroll = false } = {}) {
    const text = query().trim();
    const searchable = options.searchable();
    if (!open() || !searchable) return;
    const found = text
      ? findMatches(searchable, text).filter((match) => !options.isHidden(match))
      : [];
    batch(() => {
      setMatches(found);
      setIndex(reset ? 0 : Math.max(0, Math.min(index(), found.length - 1)));
    });
    if (scroll) show();
    else paint();
  }

  function close() {
    batch(() => {
      setOpen(false);
      setQuery("");
      setMatches([]);
      setIndex(0);
    });
    clearPainting();
    pageFinds.closed(host);
  }

  function focus() {
    pageFinds.opened(host);
    setOpen(true);
    // At once: who types on right away means this field.
    input?.focus({ preventScroll: true });
    input?.select();
    requestAnimationFrame(() => refresh({ scroll: true }));
  }

  function next(direction: 1 | -1) {
    const count = matches().length;
    if (!open() || count === 0) return;
    setIndex((index() + direction + count) % count);
    show();
  }

  const host: FindHost = { element: options.shell, open: focus, close, next };
  const unregister = pageFinds.register(host);
  onCleanup(() => {
    if (open()) clearPainting();
    unregister();
  });

  // The bar stays at the corner of what scrolls, whatever is scrolled in it.
  createEffect(() => {
    const shell = options.shell();
    if (!open() || !shell) return;
    const area = scrollParent(shell) ?? shell;
    const place = () => {
      // Its tab was left: what is typed next isn't meant for it.
      if (!shell.checkVisibility()) return close();
      const { top, right } = area.getBoundingClientRect();
      const title = Number.parseFloat(
        getComputedStyle(area).getPropertyValue("--session-title-height"),
      );
      setPos({
        top: Math.round(top) + (title || 0) + BAR_GAP,
        right: Math.round(window.innerWidth - right) + BAR_GAP + 4,
      });
    };
    const observer = new ResizeObserver(place);
    observer.observe(area);
    window.addEventListener("resize", place, { passive: true });
    onCleanup(() => {
      observer.disconnect();
      window.removeEventListener("resize", place);
    });
  });

  return {
    open,
    query,
    index,
    count: () => matches().length,
    pos,
    setInput(element: HTMLInputElement) {
      input = element;
    },
    setQuery(text: string) {
      setQuery(text);
      refresh({ reset: true, scroll: true });
    },
    focus,
    close,
    next,
    refresh,
    paint,
    /** The viewer was pressed or focused: the next Ctrl+F is meant for it. */
    onUse: () => pageFinds.used(host),
    onInputKeyDown(event: KeyboardEvent) {
      if (event.key === "Escape") close();
      else if (event.key === "Enter") next(event.shiftKey ? -1 : 1);
      else return;
      event.preventDefault();
    },
  };
}

export type FileFind = ReturnType<typeof createFileFind>;

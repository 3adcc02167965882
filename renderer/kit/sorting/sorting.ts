import { type Accessor, createSignal, onCleanup } from "solid-js";

/** How far the pointer goes before a press is a drag. */
const START = 5;
/** How near to the list's edge the pointer makes it scroll, and how fast. */
const EDGE = 32;
const SCROLL_STEP = 8;

interface SortingOptions {
  ids: () => readonly string[];
  axis: "x" | "y";
  /** Puts the item in the place of another one; called at each step while the pointer moves. */
  onMove: (id: string, over: string) => void;
}

interface DraggedItem {
  id: string;
  /** Where its picture is drawn. */
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface Sorting {
  /** The `ref` of the element that holds the items; each carries its id in `data-value`. */
  list: (element: HTMLElement) => void;
  dragged: Accessor<DraggedItem | undefined>;
  /** For `aria-keyshortcuts` of the items. */
  keys: string;
}

/** Puts the items of a list in another order, by dragging and by Alt+Shift with the arrow keys. */
export function createSorting(options: SortingOptions): Sorting {
  const isAcross = options.axis === "x";
  const arrows = isAcross ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"];
  const [dragged, setDragged] = createSignal<DraggedItem>();
  let list: HTMLElement | undefined;
  let endDrag: (() => void) | undefined;

  const frameOf = (id: string) =>
    list?.querySelector<HTMLElement>(`[data-value="${CSS.escape(id)}"]`) ?? undefined;
  const idAt = ({ target }: Event) => {
    const item = target instanceof Element && target.closest<HTMLElement>("[data-value]");
    const id = item ? item.dataset.value : undefined;
    return id !== undefined && options.ids().includes(id) ? id : undefined;
  };
  const neighbour = (id: string, step: number) => options.ids()[options.ids().indexOf(id) + step];

  function move(id: string, over: string | undefined) {
    if (over === undefined || over === id) return;
    const focused = document.activeElement;
    options.onMove(id, over);
    // An element that changes its place in the page loses the focus.
    if (focused instanceof HTMLElement && list?.contains(focused)) {
      focused.focus({ preventScroll: true });
    }
  }

  function onKeyDown(event: KeyboardEvent) {
    const step = [-1, 1][arrows.indexOf(event.key)];
    const id = idAt(event);
    if (step === undefined || id === undefined || !event.altKey || !event.shiftKey) return;
    // Before the list's own keys, which would choose the neighbour.
    event.preventDefault();
    event.stopPropagation();
    move(id, neighbour(id, step));
    frameOf(id)?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }

  function onPointerDown(event: PointerEvent) {
    const id = idAt(event);
    const frame = id === undefined ? undefined : frameOf(id);
    if (event.button !== 0 || id === undefined || !frame) return;
    // Tabs choose as soon as they are pressed; here a press may become a drag, so the click does it.
    if (event.target instanceof Element && event.target.closest('[role="tab"]')) {
      event.stopPropagation();
    }
    endDrag?.();

    const box = frame.getBoundingClientRect();
    const firstPlace = options.ids().indexOf(id);
    const [startX, startY] = [event.clientX, event.clientY];
    let [x, y] = [startX, startY];
    let nextFrame = 0;
    const listeners = new AbortController();
    const { signal } = listeners;

    const end = () => {
      listeners.abort();
      cancelAnimationFrame(nextFrame);
      delete frameOf(id)?.dataset.dragged;
      setDragged(undefined);
      endDrag = undefined;
    };
    endDrag = end;

    function follow() {
      const item = frameOf(id as string);
      if (!item) return end();
      item.dataset.dragged = "true";
      const left = box.left + (isAcross ? x - startX : 0);
      const top = box.top + (isAcross ? 0 : y - startY);
      setDragged({ id: id as string, left, top, width: box.width, height: box.height });
      scrollAtEdge();
      changePlaces(isAcross ? [left, left + box.width] : [top, top + box.height]);
      nextFrame = requestAnimationFrame(follow);
    }

    function scrollAtEdge() {
      const area = list?.getBoundingClientRect();
      if (!area) return;
      const [pointer, from, to] = isAcross
        ? [x, area.left, area.right]
        : [y, area.top, area.bottom];
      const step = pointer < from + EDGE ? -SCROLL_STEP : pointer > to - EDGE ? SCROLL_STEP : 0;
      list?.scrollBy(isAcross ? step : 0, isAcross ? 0 : step);
    }

    /** When its leading edge passes the middle of a neighbour: so it never goes back and forth. */
    function changePlaces([start = 0, finish = 0]: number[]) {
      for (const step of [-1, 1]) {
        const other = neighbour(id as string, step);
        const place = other === undefined ? undefined : frameOf(other)?.getBoundingClientRect();
        if (!place) continue;
        const middle = isAcross ? place.left + place.width / 2 : place.top + place.height / 2;
        if (step < 0 ? start < middle : finish > middle) return move(id as string, other);
      }
    }

    const onPointerMove = (moved: PointerEvent) => {
      [x, y] = [moved.clientX, moved.clientY];
      if (!dragged() && Math.hypot(x - startX, y - startY) >= START) follow();
    };
    const drop = () => {
      if (dragged()) swallowClick();
      end();
    };
    const onKey = (key: KeyboardEvent) => {
      if (key.key !== "Escape" || !dragged()) return;
      key.preventDefault();
      key.stopPropagation();
      move(id, options.ids()[firstPlace]);
      drop();
    };
    // On the page, not on the item: a new order takes it out and in again.
    document.addEventListener("pointermove", onPointerMove, { signal });
    document.addEventListener("pointerup", drop, { signal });
    document.addEventListener("pointercancel", end, { signal });
    window.addEventListener("keydown", onKey, { signal, capture: true });
  }
  onCleanup(() => endDrag?.());

  return {
    list(element) {
      list = element;
      element.addEventListener("keydown", onKeyDown, true);
      element.addEventListener("pointerdown", onPointerDown);
    },
    dragged,
    keys: arrows.map((arrow) => `Alt+Shift+${arrow}`).join(" "),
  };
}

/** The click that follows a drag chooses nothing. */
function swallowClick() {
  const stop = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener("click", stop, { capture: true, once: true });
  setTimeout(() => window.removeEventListener("click", stop, { capture: true }));
}

import { focusables } from "./focusable";

type Controls = readonly HTMLElement[];

/** Keys that worked in one of these don't go on in another. */
const ROOM = "main, nav, aside, [role=dialog]";

const roomOf = (element: Element) => element.closest<HTMLElement>(ROOM) ?? document.body;

/** Keys would also move the edge of a panel that nobody asked for. */
const controlsIn = (element: HTMLElement, room: HTMLElement): Controls =>
  focusables(element).filter((one) => !one.matches("[role=separator]") && roomOf(one) === room);

/** Something around a control, and from where to where its own controls went in the order of Tab. */
interface Part {
  readonly element: HTMLElement;
  readonly first: number;
  readonly end: number;
}

/** Where a control stands among others: once it has gone, the page no longer tells. */
export interface FocusPlace {
  readonly control: HTMLElement;
  readonly room: HTMLElement;
  /** What the Tab key reached there. */
  readonly order: Controls;
  readonly index: number;
  /** From the closest one to the room. */
  readonly parts: readonly Part[];
}

const isBefore = (one: Node, other: Node) =>
  (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;

export function placeOf(control: HTMLElement): FocusPlace {
  const room = roomOf(control);
  const order = controlsIn(room, room);
  const index = order.filter((one) => isBefore(one, control)).length;
  const parts: Part[] = [];
  let [first, end] = [index, index];
  for (let part = control.parentElement; part; part = part.parentElement) {
    while (first > 0 && part.contains(order[first - 1] ?? null)) first -= 1;
    while (end < order.length && part.contains(order[end] ?? null)) end += 1;
    parts.push({ element: part, first, end });
    if (part === room) break;
  }
  return { control, room, order, index, parts };
}

const between = (all: Controls, from: HTMLElement | undefined, to: HTMLElement | undefined) =>
  all.slice(from ? all.indexOf(from) + 1 : 0, to ? all.indexOf(to) : undefined);

/** What keys go on with where a control was: what was drawn in its place, else what follows it, else what it followed. */
export function successorOf(place: FocusPlace): HTMLElement | undefined {
  const { control, room, order, index, parts } = place;
  for (const { element, first, end } of parts) {
    if (!element.isConnected) continue;
    const now = controlsIn(element, room);
    if (now.includes(control)) return control;
    const isKept = (one: HTMLElement) => now.includes(one);
    const before = order.slice(first, index).findLast(isKept);
    const after = order.slice(index, end).find(isKept);
    const gone = between(order.slice(first, end), before, after);
    const drawn = between(now, before, after);
    // As many again are the same ones, read anew; anything else has its own beginning.
    const isSame = drawn.length === gone.length;
    const offset = index - (before ? order.indexOf(before) + 1 : first);
    const next = drawn[isSame ? offset : 0] ?? after ?? before;
    if (next) return next;
    if (order.includes(element)) return element;
  }
  return undefined;
}

import { focusables } from "./focusable";

/** Keys that worked in one of these don't go on in another. */
const ROOM = "main, nav, aside";

/** Where a control stands among others: once it has gone, the page no longer tells. */
export interface FocusPlace {
  readonly control: HTMLElement;
  /** What the Tab key reached in the same room, in its order, and the place of the control in it. */
  readonly order: readonly HTMLElement[];
  readonly index: number;
  /** All that is around the control, with the place of the first that the Tab key reached in it. */
  readonly parts: readonly { readonly element: HTMLElement; readonly first: number }[];
}

export function placeOf(control: HTMLElement): FocusPlace {
  const room = control.closest<HTMLElement>(ROOM) ?? document.body;
  const order = focusables(room);
  const isBefore = (one: HTMLElement) =>
    (one.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  const index = order.filter(isBefore).length;
  const parts: { element: HTMLElement; first: number }[] = [];
  let first = index;
  for (let part = control.parentElement; part; part = part.parentElement) {
    while (first > 0 && part.contains(order[first - 1] ?? null)) first -= 1;
    parts.push({ element: part, first });
    if (part === room) break;
  }
  return { control, order, index, parts };
}

/** What keys go on with where a control was: what was drawn in its place, else what follows it, else what it followed. */
export function successorOf({ control, order, index, parts }: FocusPlace): HTMLElement | undefined {
  const known = new Set(order);
  for (const { element, first } of parts) {
    if (!element.isConnected) continue;
    const now = focusables(element);
    if (now.includes(control)) return control;
    const last = order.slice(first, index).findLast((one) => now.includes(one));
    const start = last ? now.indexOf(last) + 1 : 0;
    const drawn = now.slice(start);
    const end = drawn.findIndex((one) => known.has(one));
    const fresh = end < 0 ? drawn : drawn.slice(0, end);
    const gone = index - (last ? order.indexOf(last) + 1 : first);
    const next = fresh[Math.min(gone, fresh.length - 1)] ?? drawn[0] ?? now.at(-1);
    if (next) return next;
    if (known.has(element)) return element;
  }
  return undefined;
}

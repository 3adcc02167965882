import { Virtualizer } from "@pierre/diffs";
import type { Side } from "../lines/selected-lines";

/** Where the lines near the view are looked for: what scrolls, and what is scrolled in it. */
interface ScrollArea {
  readonly key: object;
  readonly root: HTMLElement | Document;
  readonly content?: Element | undefined;
}

interface Shared {
  readonly virtualizer: Virtualizer;
  users: number;
}

const shared = new WeakMap<object, Shared>();

const scrolls = (element: Element) =>
  /auto|scroll|overlay/.test(getComputedStyle(element).overflowY);

export function scrollParent(element: Element): HTMLElement | undefined {
  let parent = element.parentElement;
  while (parent && !scrolls(parent)) parent = parent.parentElement;
  return parent ?? undefined;
}

function scrollAreaOf(mount: Element): ScrollArea {
  const review = mount.closest<HTMLElement>('[data-component="session-review"]');
  const root = scrollParent(mount);
  if (review) {
    const content = review.querySelector('[data-slot="session-review-container"]') ?? undefined;
    return { key: review, root: root ?? review, content };
  }
  if (!root) return { key: document, root: document };
  return { key: root, root, content: root.querySelector('[role="log"]') ?? undefined };
}

export function createVirtualizer(root: HTMLElement | Document, content?: Element): Virtualizer {
  const virtualizer = new Virtualizer();
  virtualizer.setup(root, content);
  return virtualizer;
}

/** All diffs of one scroll area share what follows its scrolling. The answer's `release` lets go of it. */
export function acquireVirtualizer(mount: Element) {
  const { key, root, content } = scrollAreaOf(mount);
  const entry = shared.get(key) ?? { virtualizer: createVirtualizer(root, content), users: 0 };
  shared.set(key, entry);
  entry.users++;
  let isHeld = true;
  return {
    virtualizer: entry.virtualizer,
    release() {
      if (!isHeld) return;
      isHeld = false;
      entry.users--;
      if (entry.users > 0) return;
      entry.virtualizer.cleanUp();
      shared.delete(key);
    },
  };
}

/** Brings a line to the middle of the view; the virtualizer draws it there. */
export function scrollToPlace(mount: Element, place: { top: number; height: number } | undefined) {
  const root = scrollParent(mount) ?? document.documentElement;
  if (!place) return;
  const start = mount.getBoundingClientRect().top - root.getBoundingClientRect().top;
  root.scrollTop += start + place.top + (place.height - root.clientHeight) / 2;
}

/** The same where all lines are drawn. */
export function scrollToDrawn(mount: Element, line: number, side?: Side) {
  const root = mount.querySelector("diffs-container")?.shadowRoot;
  const column = side === "deletions" ? "[data-deletions], [data-unified]" : "[data-code]";
  const lines = root?.querySelectorAll(`:is(${column}) [data-line="${line}"]`) ?? [];
  [...lines].at(-1)?.scrollIntoView({ block: "center" });
}

const resizeObserverLoops = [
  "ResizeObserver loop completed with undelivered notifications.",
  "ResizeObserver loop limit exceeded",
];

/** These two notices are no failures: a later frame delivers what they miss. */
export function installTolvoResizeObserverLoopErrorFilter(target: EventTarget = window) {
  target.addEventListener(
    "error",
    (event) => {
      if (!(event instanceof ErrorEvent) || !resizeObserverLoops.includes(event.message)) return;
      event.stopImmediatePropagation();
      event.preventDefault();
    },
    { capture: true },
  );
}

/** Libraries measure things that have just left the page; they get the root's style then. */
export function guardComputedStyle() {
  const getComputedStyle = window.getComputedStyle.bind(window);
  window.getComputedStyle = (element, pseudoElement) =>
    getComputedStyle(
      element instanceof Element ? element : document.documentElement,
      pseudoElement,
    );
}

/** Links out of the application go to the system's browser. */
export function openExternalLinks(openLink: (url: string) => void): () => void {
  const onClick = (event: MouseEvent) => {
    if (!(event.target instanceof Element)) return;
    const href = event.target.closest("a.external-link")?.getAttribute("href");
    if (!href) return;
    event.preventDefault();
    openLink(href);
  };
  document.addEventListener("click", onClick);
  return () => document.removeEventListener("click", onClick);
}

/**
 * Both clicks of a double click are meant for one button. Where it has given way to the next step's, or to
 * the next row's, nobody has read yet what the second click would do.
 */
export function keepDoubleClicksTogether(): () => void {
  let last: Element | null = null;
  const onClick = (event: MouseEvent) => {
    const button = event.target instanceof Element ? event.target.closest("button") : null;
    const isStray = event.detail > 1 && button !== null && button !== last;
    last = button;
    if (!isStray) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  document.addEventListener("click", onClick, { capture: true });
  return () => document.removeEventListener("click", onClick, { capture: true });
}

/**
 * Ctrl+Enter sends a form from each of its fields, also from those where Enter alone goes on to the next line or
 * opens a list. The composer has its own keys.
 */
export function sendFormsByKey(): () => void {
  const onKey = (event: KeyboardEvent) => {
    const { target, key, ctrlKey, metaKey, altKey, shiftKey, repeat, isComposing } = event;
    if (key !== "Enter" || !(ctrlKey || metaKey) || altKey || shiftKey || isComposing) return;
    if (!(target instanceof Element) || target.closest("[contenteditable]")) return;
    const send = target.closest("form")?.querySelector<HTMLElement>('[type="submit"]');
    if (!send) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (repeat) return;
    // As by a click: the field hands over its text first.
    send.focus();
    send.click();
  };
  document.addEventListener("keydown", onKey, { capture: true });
  return () => document.removeEventListener("keydown", onKey, { capture: true });
}

const FIELDS = "input, textarea, select, [contenteditable]";
/** What somebody may want to copy whole. */
const WHOLES = `table, .pdf-pages, [data-component="file"], [data-component="markdown"],
  [data-component="user-message"]`;

/** "Select all" beside all fields means the message or table that was clicked last, not the whole window. */
export function selectOnlyWhatWasClicked(): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let clicked: Element | null = null;
  const onPress = ({ target }: Event) => {
    clicked = target instanceof Element ? target.closest(WHOLES) : null;
  };
  const onKey = (event: KeyboardEvent) => {
    const isAll = event.key.toLowerCase() === "a" && (event.ctrlKey || event.metaKey);
    if (!isAll || event.altKey || event.shiftKey || event.defaultPrevented) return;
    if (event.target instanceof Element && event.target.closest(FIELDS)) return;
    event.preventDefault();
    if (clicked?.isConnected) getSelection()?.selectAllChildren(clicked);
  };
  document.addEventListener("pointerdown", onPress, { capture: true, signal });
  window.addEventListener("keydown", onKey, { signal });
  return () => listening.abort();
}

/** The find of one viewer, as the page's keys see it. */
export interface FindHost {
  readonly element: () => HTMLElement | undefined;
  readonly open: () => void;
  readonly close: () => void;
  readonly next: (direction: 1 | -1) => void;
}

const hosts = new Set<FindHost>();
/** The one whose bar is open. */
let current: FindHost | undefined;
/** The one that was used last. */
let target: FindHost | undefined;
let isListening = false;

const EDITABLE = "input, textarea, select, button, [contenteditable], [data-prevent-autofocus]";

/** Tabs that were left keep their viewers. */
const inSight = (host: FindHost | undefined) =>
  host?.element()?.checkVisibility() ? host : undefined;

const hostOf = (node: EventTarget | null) =>
  node instanceof Node ? [...hosts].find((host) => host.element()?.contains(node)) : undefined;

/** Ctrl+F and Ctrl+G, before any other handler of the page. */
function onKeyDown(event: KeyboardEvent) {
  const { target: pressed } = event;
  if (event.defaultPrevented || !(event.metaKey || event.ctrlKey)) return;
  if (pressed instanceof Element && pressed.closest(EDITABLE)) return;
  const key = event.key.toLowerCase();
  const found =
    inSight(current) ??
    (key === "f"
      ? (inSight(hostOf(document.activeElement)) ??
        inSight(hostOf(pressed)) ??
        inSight(target) ??
        [...hosts].find(inSight))
      : undefined);
  if (!found || (key !== "f" && key !== "g")) return;
  event.preventDefault();
  event.stopPropagation();
  if (key === "f") found.open();
  else found.next(event.shiftKey ? -1 : 1);
}

export const pageFinds = {
  register(host: FindHost) {
    if (!isListening) window.addEventListener("keydown", onKeyDown, true);
    isListening = true;
    hosts.add(host);
    target ??= host;
    return () => {
      hosts.delete(host);
      if (current === host) current = undefined;
      if (target === host) target = undefined;
    };
  },
  /** One find is open at a time. */
  opened(host: FindHost) {
    if (current && current !== host) current.close();
    current = host;
    target = host;
  },
  closed(host: FindHost) {
    if (current === host) current = undefined;
  },
  used(host: FindHost) {
    target = host;
  },
};

import {
  BINDING,
  decode,
  encode,
  PAGE_ORIGIN,
  type PageMessage,
  RECEIVER,
  type ShellMessage,
} from "./messages";

/** A page's only way to the main process. */
export interface PagePort {
  /** Rejects with an error that carries the handler's message. */
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  /** Returns the function that removes this listener. */
  subscribe(channel: string, listener: (payload: unknown) => void): () => void;
  /** Null for a file that was made in the page and lies on no disk. */
  filePath(file: File): Promise<string | null>;
}

interface Pending {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/**
 * Takes the binding from the window and keeps it: to be called once, before any page code runs.
 */
export function openPagePort(): PagePort {
  const globals = globalThis as unknown as Record<string, unknown>;
  const binding = globals[BINDING];
  delete globals[BINDING];
  if (typeof binding !== "function") throw new Error("This page runs outside the application.");

  const post = (message: PageMessage) => {
    binding(encode(message, toBase64));
  };
  const pending = new Map<number, Pending>();
  const files = new Map<number, File>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  let lastId = 0;

  const ask = (message: (id: number) => PageMessage) =>
    new Promise<unknown>((resolve, reject) => {
      lastId += 1;
      pending.set(lastId, { resolve, reject });
      post(message(lastId));
    });

  const receive = (text: string) => {
    const message = decode(text, fromBase64) as ShellMessage;
    if (message.type === "push") {
      for (const listener of [...(listeners.get(message.channel) ?? [])]) {
        // One failing listener must not silence the others.
        try {
          listener(message.payload);
        } catch (error) {
          reportError(error);
        }
      }
      return;
    }
    const call = pending.get(message.id);
    pending.delete(message.id);
    if (message.type === "answer") call?.resolve(message.value);
    else call?.reject(new Error(message.message));
  };

  Object.defineProperty(globalThis, RECEIVER, {
    value: Object.freeze({ receive, file: (id: number) => files.get(id) }),
  });
  reportFocus(post);
  reportZoomGestures(post);
  keepLinksOutside(post);
  withholdBrowserKeys();
  withholdBrowserMenu();

  return {
    request: (channel, ...args) =>
      ask((id) => ({ type: "request", id, channel, args: withoutTrailingGaps(args) })),
    send: (channel, ...args) => post({ type: "send", channel, args: withoutTrailingGaps(args) }),
    subscribe(channel, listener) {
      const entry = (payload: unknown) => listener(payload);
      const entries = listeners.get(channel) ?? new Set();
      listeners.set(channel, entries.add(entry));
      return () => entries.delete(entry);
    },
    async filePath(file) {
      let held = 0;
      try {
        const path = await ask((id) => {
          held = id;
          files.set(id, file);
          return { type: "file-path", id };
        });
        return typeof path === "string" && path !== "" ? path : null;
      } finally {
        files.delete(held);
      }
    },
  };
}

/** JSON would turn omitted arguments into null, and a handler's defaults would not apply. */
function withoutTrailingGaps(args: unknown[]): unknown[] {
  return args.slice(0, args.findLastIndex((arg) => arg !== undefined) + 1);
}

function reportFocus(post: (message: PageMessage) => void): void {
  // A frame inside the page may hold the focus: the document then has it still.
  const report = () => post({ type: "focus", focused: document.hasFocus() });
  addEventListener("focus", report);
  addEventListener("blur", report);
  post({ type: "ready", focused: document.hasFocus() });
}

/** Calls the listener after all listeners of the page, so that it sees what they left undone. */
function listenLast<Name extends "wheel" | "click" | "auxclick" | "keydown" | "contextmenu">(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): void {
  const unlessHandled = (event: WindowEventMap[Name]) => {
    if (!event.defaultPrevented) listener(event);
  };
  const moveToEnd = () => {
    removeEventListener(name, unlessHandled);
    addEventListener(name, unlessHandled, { passive: false });
  };
  addEventListener(name, moveToEnd, { capture: true, passive: true });
  // The browser waits for a page's verdict only where a listener that may object stands already.
  moveToEnd();
}

/** Pinches and Ctrl with the wheel: the browser's own zoom would change every window. */
function reportZoomGestures(post: (message: PageMessage) => void): void {
  listenLast("wheel", (event) => {
    if (!event.ctrlKey) return;
    event.preventDefault();
    if (event.deltaY !== 0) {
      post({ type: "zoom-gesture", direction: event.deltaY < 0 ? "in" : "out" });
    }
  });
}

/**
 * Keys by which the browser would open windows and lists of its own, print, ask about a caret, close
 * the window or reload what was typed away. Where the page has no use for one at the moment, nothing
 * happens.
 */
function withholdBrowserKeys(): void {
  const keys = new Set(["d", "f4", "h", "j", "n", "o", "p", "s", "t", "u", "w"]);
  listenLast("keydown", (event) => {
    const key = event.key.toLowerCase();
    const command = (event.ctrlKey || event.metaKey) && !event.altKey;
    const withheld = keys.has(key) || (key === "r" && event.shiftKey);
    if (key === "f1" || key === "f7" || (command && withheld)) event.preventDefault();
  });
}

/** What the browser's own menu is good for: spelling, copying, saving. */
const hasUseForMenu = "input, textarea, [contenteditable], img, canvas, embed, object, iframe";

/** Elsewhere it would offer to reload, translate and inspect what isn't meant as a page. */
function withholdBrowserMenu(): void {
  listenLast("contextmenu", (event) => {
    const isUseful = event
      .composedPath()
      .some((node) => node instanceof Element && node.matches(hasUseForMenu));
    const selection = getSelection();
    const isSelected =
      selection?.type === "Range" &&
      event.target instanceof Node &&
      selection.containsNode(event.target, true);
    if (!isUseful && !isSelected) event.preventDefault();
  });
}

/** Links that leave the application open in the system's programs, without a passing window. */
function keepLinksOutside(post: (message: PageMessage) => void): void {
  const openLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || (event.type === "auxclick" && event.button !== 1)) return;
    if (link.protocol === "blob:" || link.protocol === "data:" || link.hasAttribute("download")) {
      return;
    }
    const inside = link.origin === PAGE_ORIGIN;
    const newWindow = event.type === "auxclick" || event.ctrlKey || event.metaKey || event.shiftKey;
    if (inside && !newWindow && (link.target === "" || link.target === "_self")) return;
    event.preventDefault();
    if (!inside) post({ type: "open-external", url: link.href });
  };
  listenLast("click", openLink);
  listenLast("auxclick", openLink);
  window.open = (url) => {
    if (url) post({ type: "open-external", url: new URL(url, location.href).href });
    return null;
  };
}

function toBase64(bytes: Uint8Array): string {
  let text = "";
  for (let start = 0; start < bytes.length; start += 0x8000) {
    text += String.fromCharCode(...bytes.subarray(start, start + 0x8000));
  }
  return btoa(text);
}

function fromBase64(text: string): Uint8Array {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}

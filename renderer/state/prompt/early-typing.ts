interface Shortcut {
  readonly press: KeyboardEvent;
  /** What was typed after it, for what it opens. */
  typed: string;
}

interface EarlyKeys {
  typed: string;
  shortcut?: Shortcut;
}

let keys: EarlyKeys = { typed: "" };
let end = new AbortController();

/** What is pressed while a window starts waits for its prompt, unless something else takes the keys first. */
export function keepEarlyTyping(): void {
  end = new AbortController();
  const untilTaken = { capture: true, signal: end.signal };
  window.addEventListener(
    "keydown",
    (press) => {
      const { key, ctrlKey, metaKey } = press;
      const field = keys.shortcut ?? keys;
      if (ctrlKey || metaKey) {
        if (key.length === 1) keys.shortcut = { press, typed: "" };
      } else if (key === "Backspace") field.typed = field.typed.slice(0, -1);
      else if (key.length === 1) field.typed += key;
    },
    untilTaken,
  );
  window.addEventListener("pointerdown", takeEarlyKeys, untilTaken);
  window.addEventListener(
    "focusin",
    ({ target }) => {
      // The prompt itself may have the focus before its draft is read.
      if (!(target instanceof HTMLElement && target.isContentEditable)) takeEarlyKeys();
    },
    untilTaken,
  );
}

export function takeEarlyKeys(): Readonly<EarlyKeys> {
  end.abort();
  const taken = keys;
  keys = { typed: "" };
  const { typed, shortcut } = taken;
  // Commands around the page are there before its prompt: pressed once more, they would undo their work.
  return shortcut?.press.defaultPrevented ? { typed: typed + shortcut.typed } : taken;
}

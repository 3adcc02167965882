let typed = "";
let end = new AbortController();

/** Letters typed while a window starts wait for its prompt, unless something else takes the keys first. */
export function keepEarlyTyping(): void {
  end = new AbortController();
  const untilTaken = { capture: true, signal: end.signal };
  window.addEventListener(
    "keydown",
    ({ key, ctrlKey, metaKey }) => {
      if (ctrlKey || metaKey) return;
      if (key === "Backspace") typed = typed.slice(0, -1);
      else if (key.length === 1) typed += key;
    },
    untilTaken,
  );
  window.addEventListener("pointerdown", takeEarlyTyping, untilTaken);
  window.addEventListener(
    "focusin",
    ({ target }) => {
      // The prompt itself may have the focus before its draft is read.
      if (!(target instanceof HTMLElement && target.isContentEditable)) takeEarlyTyping();
    },
    untilTaken,
  );
}

export function takeEarlyTyping(): string {
  end.abort();
  const text = typed;
  typed = "";
  return text;
}

/** A dialog that doesn't come for so long must not leave the page without its keys. */
const HELD_MS = 10_000;
/** By then a new dialog has led the focus to its field. */
const LEADING_MS = 500;

/** What is typed for a dialog that was asked for and isn't there yet: it begins the field that has the focus first. */
export function holdEarlyKeys() {
  const latest = Date.now() + HELD_MS;
  let hasCome = false;
  let text = "";
  return {
    /** Whether the dialog is still awaited: then the key is held. */
    take({ key, ctrlKey, metaKey, altKey, repeat }: KeyboardEvent): boolean {
      if (hasCome || Date.now() >= latest) return false;
      if (key === "Backspace") text = text.slice(0, -1);
      else if (key.length === 1 && !ctrlKey && !metaKey && !altKey && !repeat) text += key;
      return true;
    },
    /** Something in the dialog got the focus. */
    hand(field: EventTarget | null) {
      if (!hasCome) {
        setTimeout(() => {
          text = "";
        }, LEADING_MS);
      }
      hasCome = true;
      if (!text || !(field instanceof HTMLInputElement)) return;
      const typed = text;
      text = "";
      // The caret comes after the focus.
      setTimeout(() => {
        if (document.activeElement === field) document.execCommand("insertText", false, typed);
      });
    },
  };
}

export type EarlyKeys = ReturnType<typeof holdEarlyKeys>;

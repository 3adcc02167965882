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

const isPrompt = (target: EventTarget | null) =>
  target instanceof HTMLElement && target.isContentEditable;

const typeEarly = (letters: string) => {
  (keys.shortcut ?? keys).typed += letters;
};
const eraseEarly = () => {
  const field = keys.shortcut ?? keys;
  field.typed = field.typed.slice(0, -1);
};

/** What is typed in the prompt itself while its draft is read comes after that. */
export function keepForDraft({ inputType, data }: InputEvent): void {
  if (inputType === "insertText") typeEarly(data ?? "");
  else if (inputType === "deleteContentBackward") eraseEarly();
}

/** What is pressed while a window starts waits for its prompt, unless something else takes the keys first. */
export function keepEarlyTyping(): void {
  end = new AbortController();
  const untilTaken = { capture: true, signal: end.signal };
  window.addEventListener(
    "keydown",
    (press) => {
      const { key, ctrlKey, metaKey } = press;
      if (ctrlKey || metaKey) {
        if (key.length === 1) keys.shortcut = { press, typed: "" };
      } else if (isPrompt(press.target)) return;
      else if (key === "Backspace") eraseEarly();
      // Once the prompt is there, it takes this very letter, and tells it by itself.
      else if (key.length === 1 && !document.querySelector("[data-main-field]")) typeEarly(key);
    },
    untilTaken,
  );
  // The prompt itself may have the focus before its draft is read.
  const leave = ({ target }: Event) => {
    if (!isPrompt(target)) takeEarlyKeys();
  };
  for (const event of ["pointerdown", "focusin"]) window.addEventListener(event, leave, untilTaken);
}

export function takeEarlyKeys(): Readonly<EarlyKeys> {
  end.abort();
  const taken = keys;
  keys = { typed: "" };
  const { typed, shortcut } = taken;
  // Commands around the page are there before its prompt: pressed once more, they would undo their work.
  return shortcut?.press.defaultPrevented ? { typed: typed + shortcut.typed } : taken;
}

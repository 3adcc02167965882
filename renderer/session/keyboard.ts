import { createEffect, onCleanup, onMount, untrack } from "solid-js";
import { useDialog } from "../kit/dialog/stack";
import { isLetter } from "../kit/typed-word";
import { usePrompt } from "../state/prompt/context";
import { takeEarlyKeys } from "../state/prompt/early-typing";
import { withText } from "../state/prompt/parts";

/** What does something with letters itself, or keeps them to itself. */
const FIELDS =
  "input, textarea, select, [aria-haspopup=listbox], [role=menu], [role=listbox], [data-prevent-autofocus]";
const takesLetters = (place: EventTarget) =>
  place instanceof HTMLElement && (place.isContentEditable || place.matches(FIELDS));

/** What is typed beside all fields goes to the prompt, also while a question has taken its place. */
export function typeIntoPrompt(
  focusPrompt: () => void,
  isBlocked: () => boolean,
  isOutOfSight: () => boolean,
): void {
  const dialog = useDialog();
  const prompt = usePrompt();

  const add = (text: string) => {
    if (text) prompt.set(withText(untrack(prompt.current), text));
  };
  createEffect(() => {
    if (!prompt.ready()()) return;
    const { typed, shortcut } = takeEarlyKeys();
    add(typed);
    if (!shortcut) return;
    // The commands of this page are there once it is drawn.
    setTimeout(() => {
      document.body.dispatchEvent(new KeyboardEvent("keydown", shortcut.press));
      setTimeout(() => {
        if (!dialog.active) add(shortcut.typed);
        else document.execCommand("insertText", false, shortcut.typed);
      });
    });
  });

  function onKeyDown(event: KeyboardEvent) {
    if (event.defaultPrevented || isOutOfSight() || dialog.active) return;
    if (event.composedPath().some(takesLetters)) return;
    const isPaste = event.key.toLowerCase() === "v" && (event.ctrlKey || event.metaKey);
    // The space bar presses a button.
    const isPress = event.key === " " && document.activeElement?.matches("button, a") === true;
    if (!isPaste && (isPress || !isLetter(event))) return;
    if (!isBlocked()) return focusPrompt();
    if (isPaste) return;
    event.preventDefault();
    add(event.key);
  }
  onMount(() => document.addEventListener("keydown", onKeyDown));
  onCleanup(() => document.removeEventListener("keydown", onKeyDown));
}

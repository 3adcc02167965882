import { createEffect, onCleanup, onMount, untrack } from "solid-js";
import { useDialog } from "../kit/dialog/stack";
import { isLetter } from "../kit/typed-word";
import { usePrompt } from "../state/prompt/context";
import { takeEarlyKeys } from "../state/prompt/early-typing";
import { withText } from "../state/prompt/parts";
import { beginOwnAnswer } from "../timeline/docks/question/begin-own-answer";

/** What does something with letters itself, or keeps them to itself. */
const FIELDS =
  "input, textarea, select, [aria-haspopup=listbox], [role=menu], [role=listbox], [data-prevent-autofocus]";
const takesLetters = (place: EventTarget) =>
  place instanceof HTMLElement && (place.isContentEditable || place.matches(FIELDS));

/** After such a pause one has seen that a question stands in the prompt's place. */
const SENTENCE_PAUSE_MS = 1500;

/**
 * What is typed beside all fields goes to the prompt. While a question stands in its place it goes into an
 * answer of one's own, unless a message was being written when the question came.
 */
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

  let lastLetter = Number.NEGATIVE_INFINITY;
  function onKeyDown(event: KeyboardEvent) {
    if (isLetter(event) && !isBlocked()) lastLetter = event.timeStamp;
    if (event.defaultPrevented || isOutOfSight() || dialog.active) return;
    if (event.composedPath().some(takesLetters)) return;
    const isPaste = event.key.toLowerCase() === "v" && (event.ctrlKey || event.metaKey);
    // The space bar presses a button.
    const isPress = event.key === " " && document.activeElement?.matches("button, a") === true;
    if (!isPaste && (isPress || !isLetter(event))) return;
    if (!isBlocked()) return focusPrompt();
    const isSentence = event.timeStamp - lastLetter < SENTENCE_PAUSE_MS;
    // It has the focus by then, and takes this very letter.
    if ((!isSentence && beginOwnAnswer()) || isPaste) return;
    event.preventDefault();
    add(event.key);
    lastLetter = event.timeStamp;
  }
  onMount(() => document.addEventListener("keydown", onKeyDown));
  onCleanup(() => document.removeEventListener("keydown", onKeyDown));
}

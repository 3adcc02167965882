import { createEffect, onCleanup, onMount, untrack } from "solid-js";
import { useDialog } from "../kit/dialog/stack";
import { usePrompt } from "../state/prompt/context";
import { takeEarlyKeys } from "../state/prompt/early-typing";
import { withText } from "../state/prompt/parts";

const FIELDS = "input, textarea, select, button";
/** Letters find their rows. */
const LISTS = '[role="tree"], [role="menu"], [role="listbox"], [role="tablist"]';

const takesKeys = (element: EventTarget | null | undefined) =>
  element instanceof HTMLElement &&
  (element.isContentEditable || element.matches(FIELDS) || element.closest(LISTS) !== null);
const isGuarded = (element: EventTarget | null | undefined) =>
  element instanceof Element && element.closest("[data-prevent-autofocus]") !== null;

/** The element that has the focus, also inside the viewers' own trees. */
function focusedElement(): Element | null {
  let focused = document.activeElement;
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused;
}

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
    if (isOutOfSight()) return;
    const path = event.composedPath();
    const focused = focusedElement();
    if (path.some(isGuarded) || takesKeys(path[0])) return;
    if (isGuarded(focused) || takesKeys(focused) || dialog.active) return;
    const isTyped = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (!isTyped) return;
    if (!isBlocked()) return focusPrompt();
    event.preventDefault();
    add(event.key);
  }
  onMount(() => document.addEventListener("keydown", onKeyDown));
  onCleanup(() => document.removeEventListener("keydown", onKeyDown));
}

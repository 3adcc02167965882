import { createEffect, onCleanup, onMount, untrack } from "solid-js";
import { useDialog } from "../kit/dialog/stack";
import { usePrompt } from "../state/prompt/context";
import { takeEarlyKeys } from "../state/prompt/early-typing";
import { withText } from "../state/prompt/parts";

const FIELDS = "input, textarea, select, [aria-haspopup=listbox]";
/** Letters find their rows. */
const LISTS = '[role="menu"], [role="listbox"]';
/** The same for who moves in them by key; whoever has clicked there types for the prompt. */
const CONTROLS = 'button, [role="tree"] *, [role="tablist"] *';
/** They are held while a letter is typed. */
const MODIFIERS = /^(Shift|Control|Alt|AltGraph|Meta|CapsLock|Dead)$/;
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

  let hasClicked = false;
  const takesKeys = (element: EventTarget | null | undefined) =>
    element instanceof HTMLElement &&
    (element.isContentEditable ||
      element.matches(FIELDS) ||
      element.closest(LISTS) !== null ||
      (element.matches(CONTROLS) && !hasClicked));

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

  const onPointerDown = () => {
    hasClicked = true;
  };
  function onKeyDown(event: KeyboardEvent) {
    if (event.key.length > 1 && !MODIFIERS.test(event.key)) hasClicked = false;
    if (isOutOfSight()) return;
    const path = event.composedPath();
    const focused = focusedElement();
    if (path.some(isGuarded) || takesKeys(path[0])) return;
    if (isGuarded(focused) || takesKeys(focused) || dialog.active) return;
    const isCommand = event.ctrlKey || event.metaKey || event.altKey;
    const isPaste = event.key.toLowerCase() === "v" && (event.ctrlKey || event.metaKey);
    // The space bar presses a button.
    const isPress = event.key === " " && focused?.matches("button, a") === true;
    const isTyped = event.key.length === 1 && !isCommand && !isPress;
    if (!isTyped && !isPaste) return;
    // Before the row that was clicked takes it.
    event.stopPropagation();
    if (!isBlocked()) return focusPrompt();
    if (isPaste) return;
    event.preventDefault();
    add(event.key);
  }
  onMount(() => {
    document.addEventListener("pointerdown", onPointerDown, true);
    document.addEventListener("keydown", onKeyDown, true);
  });
  onCleanup(() => {
    document.removeEventListener("pointerdown", onPointerDown, true);
    document.removeEventListener("keydown", onKeyDown, true);
  });
}

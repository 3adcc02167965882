import { onCleanup } from "solid-js";

const FIELDS = "[contenteditable=true], textarea, select, input:not([type=checkbox], [type=radio])";
/** A folder of the sidebar has a menu too, but what is expanded is the folder. */
const OPEN =
  '[role=menu], [role=dialog], [aria-haspopup][aria-expanded="true"]:not([role=treeitem])';
/** No screen of the agent takes the place of the prompt: writing there needs no protection. */
const PROMPT = '[data-component="session-prompt-dock"]';
const INPUT = ["keydown", "pointerdown", "pointerup"] as const;

/** The click that saves what was typed comes after the field was left. */
const REST_MS = 1_000;

/** Whether a screen that comes by itself would take the words, or the menu, that the user is at. */
function hasHandsFull(): boolean {
  const field = document.activeElement?.closest(FIELDS);
  if (field && !field.closest(PROMPT)) return true;
  return [...document.querySelectorAll(OPEN)].some((element) => !element.matches("[data-closed]"));
}

/** Does things in their order, each as soon as the user has finished typing and closed their menus. */
export function createHandsFree() {
  let waiting: (() => void)[] = [];
  let timer: number | undefined;
  let lastInput = 0;
  const onInput = () => {
    lastInput = performance.now();
  };
  for (const type of INPUT) document.addEventListener(type, onInput, true);
  const stop = () => {
    clearInterval(timer);
    timer = undefined;
  };
  onCleanup(() => {
    stop();
    for (const type of INPUT) document.removeEventListener(type, onInput, true);
  });

  function look() {
    if (hasHandsFull() || performance.now() - lastInput < REST_MS) return;
    stop();
    const due = waiting;
    waiting = [];
    for (const act of due) act();
  }

  return (act: () => void) => {
    if (timer === undefined && !hasHandsFull()) return act();
    waiting.push(act);
    timer ??= window.setInterval(look, 200);
  };
}

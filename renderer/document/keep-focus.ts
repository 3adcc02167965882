import { firstFocusable, focusables } from "../kit/focusable";

const ROW = "[data-document-section-id]";
const QUESTION = "[data-open-question]";
const SAVE = "[data-saves]";

/**
 * Lets keys go on from where they were: an answer takes its button away, and the focus with it. The question that
 * comes into sight gets it, else the next one, the next row, or the same one while it is open. Where nothing was
 * answered, what took the control's place does. After a save, which its bar outlives for a moment, one is back where
 * one typed, or at what is still asked there.
 */
export function keepFocus(pane: HTMLElement): () => void {
  /** The control that keys work on. */
  let held: HTMLElement | undefined;
  /** Those before it: some may go with it. */
  let before: readonly HTMLElement[] = [];
  let row: Element | null = null;
  /** The control of a row that was used last. */
  let typed: HTMLElement | undefined;
  let questions = "";
  let isBelow = false;
  const asked = () =>
    [...pane.querySelectorAll(`${QUESTION} > button`)].map((head) => head.ariaLabel).join();

  function goOnFromSave() {
    const asking = pane.querySelector(`${ROW}[data-focused]`) ?? (row?.matches(QUESTION) && row);
    if (asking || !typed?.isConnected) firstFocusable(asking || (row ?? pane))?.focus();
    else typed.focus({ preventScroll: true });
  }
  function goOn() {
    if (held?.matches(SAVE)) return goOnFromSave();
    const last = before.findLast(({ isConnected }) => isConnected);
    const controls = focusables(pane);
    // The bar below all rows is the last: what it offered to take back is told after the pane.
    const successor =
      controls[last ? controls.indexOf(last) + 1 : 0] ?? (isBelow ? last : undefined);
    if (successor && asked() === questions) return successor.focus();
    const rows = [...pane.querySelectorAll(ROW)];
    const from = Math.max(row ? rows.indexOf(row) : 0, 0);
    const question =
      pane.querySelector(`${ROW}[data-focused]`) ??
      [...rows.slice(from), ...rows.slice(0, from)].find((one) => one.matches(QUESTION));
    // What an open row shows may fill the screen: its own head stays near.
    const isOpen = rows[from]?.querySelector('[aria-expanded="true"]') != null;
    firstFocusable(question ?? rows[isOpen ? from : from + 1] ?? rows[from])?.focus();
  }

  function takeBack() {
    if (held && !held.isConnected && document.activeElement === document.body) goOn();
  }
  let timer: ReturnType<typeof setTimeout> | undefined;
  const watch = new MutationObserver(() => {
    clearTimeout(timer);
    // On its way from one control to the next the focus is nowhere for a moment.
    timer = setTimeout(takeBack);
  });
  watch.observe(pane, { childList: true, subtree: true });

  function hold(control: HTMLElement) {
    held = control;
    const controls = focusables(pane);
    before = controls.slice(0, controls.indexOf(held));
    questions = asked();
    isBelow = !control.closest(ROW);
  }
  pane.addEventListener("focusin", ({ target }) => {
    const control = target as HTMLElement;
    if (control.closest(ROW)) {
      row = control.closest(ROW);
      typed = control;
    }
    held = undefined;
    // Whoever points knows where to go on.
    if (control.matches(`:focus-visible, ${SAVE}`)) hold(control);
  });
  // Unless he presses by a key what a click has led him to.
  pane.addEventListener("keydown", ({ target }) => {
    if (target !== held && target === document.activeElement) hold(target as HTMLElement);
  });
  pane.addEventListener("focusout", ({ target }) =>
    queueMicrotask(() => {
      const control = target as HTMLElement;
      // A field that saves by Enter hands over its text by leaving and coming back.
      const isLeft = control.isConnected && control !== document.activeElement;
      if (control === held && isLeft && !control.matches(":disabled")) held = undefined;
    }),
  );
  return () => {
    watch.disconnect();
    clearTimeout(timer);
  };
}

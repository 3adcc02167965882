import { firstFocusable } from "../kit/focusable";

const ROW = "[data-document-section-id]";

/**
 * Lets keys go on from where they were: an answer takes its button away, and the focus with it. The form
 * in which it stood gets it, else the next question, else the next row.
 */
export function keepFocus(pane: HTMLElement): () => void {
  /** What had the focus, with all that it stood in. */
  let held: readonly Element[] = [];
  let row: Element | undefined;

  function goOn() {
    const form = held.find((element) => element.isConnected);
    const isInForm = form?.parentElement?.closest(".piece-leaf-body");
    const control = isInForm ? firstFocusable(form) : undefined;
    if (control) return control.focus();
    const rows = [...pane.querySelectorAll(ROW)];
    const place = Math.max(row ? rows.indexOf(row) : 0, 0);
    const question = [...rows.slice(place), ...rows.slice(0, place)].find((one) =>
      one.matches("[data-open-question]"),
    );
    firstFocusable(question ?? rows[place + 1] ?? rows[place])?.focus();
  }

  function takeBack() {
    const [control] = held;
    if (!control || document.activeElement !== document.body) return;
    if (!control.isConnected) goOn();
    // A button rests while its work runs.
    else if (!control.matches(":disabled")) (control as HTMLElement).focus();
  }
  let timer: ReturnType<typeof setTimeout> | undefined;
  const watch = new MutationObserver(() => {
    clearTimeout(timer);
    // On its way from one control to the next the focus is nowhere for a moment.
    timer = setTimeout(takeBack);
  });
  watch.observe(pane, { childList: true, subtree: true, attributeFilter: ["disabled"] });

  pane.addEventListener("focusin", ({ target }) => {
    const control = target as Element;
    row = control.closest(ROW) ?? row;
    held = [];
    // Whoever points knows where to go on.
    if (!control.matches(":focus-visible")) return;
    for (let one: Element | null = control; one && one !== pane; one = one.parentElement) {
      held = [...held, one];
    }
  });
  pane.addEventListener("focusout", ({ target }) =>
    queueMicrotask(() => {
      const control = target as Element;
      if (control.isConnected && !control.matches(":disabled") && held[0] === control) held = [];
    }),
  );
  return () => {
    watch.disconnect();
    clearTimeout(timer);
  };
}

import { createEffect, on } from "solid-js";
import { enterControl, firstFocusable } from "../../kit/focusable";

/** Where the control of a row or a cell of a line stands that was refused. */
const MARKED = `.tolvo-canon-fieldrow:has(.field-row-name[data-tone="critical"]) .tolvo-canon-fieldrow-control,
  td:has([data-tone="critical"])`;

export const markedIn = (form: Element) => form.querySelector(MARKED) ?? undefined;

/** The keyboard goes on in the field that was refused, unless somebody types beside the form by now. */
export function focusRefused(form: Element, refused: () => unknown): void {
  createEffect(
    on(
      refused,
      (reasons) => {
        const { activeElement: now } = document;
        const isTypingBeside = now?.matches("input, textarea") && !form.contains(now);
        if (reasons && !isTypingBeside) enterControl(firstFocusable(markedIn(form)));
      },
      { defer: true },
    ),
  );
}

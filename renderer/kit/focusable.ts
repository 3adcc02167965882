const FOCUSABLE =
  ':is(button, a[href], input, select, textarea, [tabindex]):not(:disabled, [tabindex="-1"])';

/** What the Tab key reaches inside an element, in its order. */
export const focusables = (element: Element | undefined) =>
  [...(element?.querySelectorAll<HTMLElement>(FOCUSABLE) ?? [])].filter(
    (control) => control.checkVisibility() && !control.closest("[inert]"),
  );

/** The first control inside an element that the Tab key reaches. */
export const firstFocusable = (element: Element | undefined) =>
  element?.querySelector<HTMLElement>(FOCUSABLE) ?? undefined;

/** Leads keys on to a control, unless the user types elsewhere by now. */
export function leadKeysTo(control: HTMLElement | null | undefined) {
  const isTyping = document.activeElement?.matches("input, textarea, [contenteditable]");
  if (!isTyping) control?.focus({ preventScroll: true });
}

/** As after Tab: what one types takes the place of what is there. */
export function enterControl(control: HTMLElement | undefined): void {
  control?.focus();
  if (control instanceof HTMLInputElement) control.select();
}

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

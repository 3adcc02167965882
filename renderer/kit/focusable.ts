const FOCUSABLE =
  ':is(button, a[href], input, select, textarea, [tabindex]):not(:disabled, [tabindex="-1"])';

/** The first control inside an element that the Tab key reaches. */
export const firstFocusable = (element: Element | undefined) =>
  element?.querySelector<HTMLElement>(FOCUSABLE) ?? undefined;
